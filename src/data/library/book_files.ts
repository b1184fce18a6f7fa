import type { Files } from '../../platform/storage/files.ts';
import type { LibraryState } from './library_state.ts';
import type { LocalShelfEntry } from './local_shelf_entry.ts';

const folder = 'books';

/** The library's files under the documents folder. A file is deleted only when no stored list names it any more. */
export class BookFiles {
  constructor(private readonly _files: Files) {}

  write(path: string, content: Blob | AsyncIterable<Uint8Array>): Promise<void> {
    return this._files.write('documents', path, content);
  }

  async exists(path: string): Promise<boolean> {
    return this._files.exists('documents', path).catch(() => false);
  }

  /** 0 for a file that is missing or can't be read. */
  async length(path: string): Promise<number> {
    return (await this._files.length('documents', path).catch(() => undefined)) ?? 0;
  }

  /** Deletes the files that exist; the next start tries again with those that stay. */
  async delete(paths: Iterable<string>): Promise<void> {
    for (const path of paths) {
      // Never a folder: a damaged record may name one.
      if (await this.exists(path)) await this._files.remove('documents', path).catch(() => {});
    }
  }

  /** Deletes those of these files that no book of the library has. */
  async deleteUnlisted(paths: readonly string[], state: LibraryState): Promise<void> {
    const listed = filesOf(state);
    await this.delete(paths.filter((path) => !listed.has(path)));
  }

  /** Deletes what an ended run left behind. Only with lists that were read whole, or books would go. */
  async sweep(state: LibraryState): Promise<void> {
    const names = await this._files.list('documents', folder).catch(() => []);
    await this.deleteUnlisted(
      names.map((name) => `${folder}/${name}`),
      state,
    );
  }
}

function filesOf({ downloads, entries }: LibraryState): ReadonlySet<string> {
  return new Set([...downloads.values(), ...entries.flatMap(pathsOf)]);
}

/** The files of an imported book. */
export function pathsOf({ relPath, coverUrl }: Pick<LocalShelfEntry, 'relPath' | 'coverUrl'>): readonly string[] {
  return coverUrl.startsWith('local:') ? [relPath, coverUrl.slice('local:'.length)] : [relPath];
}
