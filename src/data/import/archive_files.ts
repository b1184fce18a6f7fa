import { type ArchiveEntry, readZipDirectory, readZipEntry } from '../../engine/book/zip_archive.ts';

/** The files of an archive under their exact names, in the order of its directory; folders are left out. */
export class ArchiveFiles {
  readonly entries: readonly ArchiveEntry[];

  constructor(private readonly _bytes: Uint8Array) {
    this.entries = readZipDirectory(_bytes).filter(({ name }) => !name.endsWith('/'));
  }

  named(name: string | undefined): ArchiveEntry | undefined {
    return this.entries.find((entry) => entry.name === name);
  }

  read(entry: ArchiveEntry): Uint8Array<ArrayBuffer> {
    return readZipEntry(this._bytes, entry);
  }

  /** Read as UTF-8, whatever it declares. */
  text(entry: ArchiveEntry | undefined): string | undefined {
    return entry && new TextDecoder().decode(this.read(entry));
  }
}
