/*
 * Keeps files in the browser's private file system so that a reader meets either the old content
 * or the complete new one. A write fills a numbered part in the `unfinished` folder and then moves
 * it to its place; a rename is the same move from another place. Both, like removals, take their
 * turn in one queue by full key, while reads go straight to the file system. Lookups give
 * undefined for what is absent, and `blob` and `rename` turn that into a NotFoundError.
 */
import { KeyedQueue } from '../../common/async/keyed_queue.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { FileData, FileRoot, Files } from './files.ts';
import { fileKey, partsOf } from './files.ts';

declare global {
  interface FileSystemFileHandle {
    /** Missing in the standard library's types: takes the place of what has that name. */
    move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
  }
}

/** New content is written here until it is complete. */
const unfinished = 'unfinished';

/**
 * Files of the browser's private file system, each under `root/path`, where workers find them too.
 * A file that a worker holds open can be read but not replaced.
 */
export class WebFiles implements Files {
  private readonly _changes = new KeyedQueue();
  /**
   * Gives each write of this object a part of its own, so that writes of different files can go on
   * side by side.
   */
  private _written = 0;

  private constructor(
    private readonly _top: FileSystemDirectoryHandle,
    private readonly _beforeChange: () => void,
  ) {}

  static async open(beforeChange: () => void): Promise<WebFiles> {
    return new WebFiles(await navigator.storage.getDirectory(), beforeChange);
  }

  /** Whether any of the reader's files is here. Refused writes have left empty folders. */
  async inUse(): Promise<boolean> {
    const documents = await this._folder(['documents' satisfies FileRoot]);
    return documents !== undefined && holdsFile(documents);
  }

  /** Some browsers let a page read such files but not write them, others not move them into their place. */
  async canWrite(): Promise<boolean> {
    // A whole write tries both filling and moving. The result waits for the clearing in `finally`,
    // whose own failure doesn't change it.
    try {
      await this.write('temporary', 'trial', 'trial');
      return true;
    } catch (error) {
      debugLog(`The file system can't be written: ${describeError(error)}`);
      return false;
    } finally {
      await this.clearLeftovers().catch(() => {});
    }
  }

  /** Removes what an ended run left: unfinished writes and temporary files. */
  async clearLeftovers(): Promise<void> {
    // Doesn't take a turn in `_changes` and removes both folders whole, so it belongs before the
    // first write: one under way would lose its part.
    this._beforeChange();
    for (const name of [unfinished, 'temporary' satisfies FileRoot]) await removeEntry(this._top, name);
  }

  async exists(root: FileRoot, path: string): Promise<boolean> {
    return (await this._find(root, path)) !== undefined;
  }

  async length(root: FileRoot, path: string): Promise<number | undefined> {
    // Gives undefined for an absent file, but 0 for an empty one.
    return (await (await this._find(root, path))?.getFile())?.size;
  }

  async read(root: FileRoot, path: string): Promise<Uint8Array<ArrayBuffer>> {
    return new Uint8Array(await (await this.blob(root, path)).arrayBuffer());
  }

  async readText(root: FileRoot, path: string): Promise<string> {
    return (await this.blob(root, path)).text();
  }

  async blob(root: FileRoot, path: string): Promise<Blob> {
    const file = await this._find(root, path);
    if (!file) throw new DOMException(`There is no file ${root}/${path}.`, 'NotFoundError');
    return file.getFile();
  }

  async forWorker(root: FileRoot, path: string): Promise<string> {
    return fileKey(root, path);
  }

  write(root: FileRoot, path: string, data: FileData): Promise<void> {
    const key = fileKey(root, path);
    // The data is read only when the turn comes, so the caller must leave it unchanged until the
    // promise settles.
    return this._changes.run([key], async () => {
      this._beforeChange();
      const part = `${++this._written}`;
      const folder = await this._top.getDirectoryHandle(unfinished, { create: true });
      try {
        // A part with this number may remain from an ended run; `createWritable` begins with empty
        // content, so nothing of it gets into the new file.
        const file = await folder.getFileHandle(part, { create: true });
        await fill(file, data);
        // Asked again because filling may take long. If it throws here, the part is removed and
        // the file in place stays as it was.
        this._beforeChange();
        await this._place(file, key);
      } catch (error) {
        // A failure to tidy up must not hide why the write failed.
        await removeEntry(folder, part).catch(() => {});
        throw error;
      }
    });
  }

  rename(root: FileRoot, from: string, to: string): Promise<void> {
    const source = fileKey(root, from);
    const target = fileKey(root, to);
    // Holds both names, so that no other change of either comes between finding the file and
    // moving it. The search is inside the turn to find what an earlier queued write has put there.
    return this._changes.run([source, target], async () => {
      const file = await this._find(root, from);
      if (!file) throw new DOMException(`There is no file ${source}.`, 'NotFoundError');
      this._beforeChange();
      await this._place(file, target);
    });
  }

  remove(root: FileRoot, path: string): Promise<void> {
    const key = fileKey(root, path);
    return this._changes.run([key], async () => {
      this._beforeChange();
      const [folders, name] = split(key);
      const folder = await this._folder(folders);
      if (folder) await removeEntry(folder, name);
    });
  }

  async list(root: FileRoot, path: string): Promise<readonly string[]> {
    // An empty path lists the root itself. Names of folders are listed along with those of files,
    // and an absent folder gives an empty list.
    const folder = await this._folder((path === '' ? root : fileKey(root, path)).split('/'));
    const names: string[] = [];
    if (folder) for await (const name of folder.keys()) names.push(name);
    return names.sort();
  }

  private async _find(root: FileRoot, path: string): Promise<FileSystemFileHandle | undefined> {
    const [folders, name] = split(fileKey(root, path));
    const folder = await this._folder(folders);
    return folder && unlessAbsent(folder.getFileHandle(name));
  }

  private async _folder(names: readonly string[]): Promise<FileSystemDirectoryHandle | undefined> {
    let folder: FileSystemDirectoryHandle | undefined = this._top;
    // After the first absent folder the undefined is passed through the remaining names. Nothing
    // is created here, unlike in `_place`.
    for (const name of names) folder = folder && (await unlessAbsent(folder.getDirectoryHandle(name)));
    return folder;
  }

  private async _place(file: FileSystemFileHandle, key: string): Promise<void> {
    const [folders, name] = split(key);
    let folder = this._top;
    // Creates the folders that are missing on the way, since a move needs an existing one.
    for (const part of folders) folder = await folder.getDirectoryHandle(part, { create: true });
    await file.move(folder, name);
  }
}

async function fill(file: FileSystemFileHandle, data: FileData): Promise<void> {
  const stream = await file.createWritable();
  try {
    for await (const part of partsOf(data)) await stream.write(part);
    await stream.close();
  } catch (error) {
    // The source of the data may fail as well as the disk. Aborting discards what was written and
    // lets go of the file, which can then be removed.
    await stream.abort().catch(() => {});
    throw error;
  }
}

async function holdsFile(folder: FileSystemDirectoryHandle): Promise<boolean> {
  for await (const entry of folder.values()) {
    // Searches the folders within too and stops at the first file; a tree of empty folders gives
    // false.
    if (entry.kind === 'file' || (await holdsFile(entry))) return true;
  }
  return false;
}

/**
 * `documents/a/b` becomes the folders `documents` and `a`, and the name `b`.
 */
function split(key: string): [folders: string[], name: string] {
  const parts = key.split('/');
  return [parts.slice(0, -1), parts.at(-1)!];
}

/**
 * A type mismatch means that a folder has the name where a file was asked for, or the reverse;
 * either way the thing asked for isn't there.
 */
function isAbsent(error: unknown): boolean {
  return error instanceof DOMException && (error.name === 'NotFoundError' || error.name === 'TypeMismatchError');
}

async function unlessAbsent<T>(handle: Promise<T>): Promise<T | undefined> {
  try {
    return await handle;
  } catch (error) {
    // Other errors go on to the caller, so that a file that can't be reached isn't taken for a
    // missing one.
    if (isAbsent(error)) return undefined;
    throw error;
  }
}

async function removeEntry(folder: FileSystemDirectoryHandle, name: string): Promise<void> {
  // Removing what is already gone succeeds, and a folder goes with all it holds.
  await unlessAbsent(folder.removeEntry(name, { recursive: true }));
}
