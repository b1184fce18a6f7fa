import { ArchiveError, archiveLimits, readZipDirectory, readZipEntry, type ArchiveEntry } from './zip_archive.ts';

/** The files of one book by their archive paths. */
export class BookArchive {
  private readonly _bytes: Uint8Array;
  private readonly _entries = new Map<string, ArchiveEntry>();
  private _looseNames: Map<string, ArchiveEntry> | undefined;

  constructor(bytes: Uint8Array) {
    if (bytes.length > archiveLimits.fileBytes) throw new ArchiveError('文件超过 64 MB');
    this._bytes = bytes;
    let total = 0;
    for (const entry of readZipDirectory(bytes)) {
      total += entry.size;
      if (total > archiveLimits.totalBytes) throw new ArchiveError('EPUB 解压后过大');
      if (isUsable(entry) && !this._entries.has(entry.name)) this._entries.set(entry.name, entry);
    }
  }

  get names(): Iterable<string> {
    return this._entries.keys();
  }

  /** The file of exactly that name. */
  get(name: string): ArchiveEntry | undefined {
    return this._entries.get(name);
  }

  /** Finds "Images/Café.JPG" under "images/café.jpg" too: books made on other systems mix them up. */
  find(path: string): ArchiveEntry | undefined {
    const exact = this._entries.get(path);
    if (exact) return exact;
    this._looseNames ??= new Map([...this._entries.values()].reverse().map((entry) => [loose(entry.name), entry]));
    const found = this._looseNames.get(loose(path));
    // Pages taken from the web may ask for "a.png?v=2".
    const query = path.indexOf('?');
    return found || query < 0 ? found : this.find(path.slice(0, query));
  }

  /** Throws an `ArchiveError` when the entry is damaged. */
  read(entry: ArchiveEntry): Uint8Array<ArrayBuffer> {
    return readZipEntry(this._bytes, entry);
  }
}

const leavesArchive = /^\/|(?:^|\/)\.\.(?:\/|$)/;

function isUsable(entry: ArchiveEntry): boolean {
  return !entry.name.endsWith('/') && !entry.symbolicLink && !leavesArchive.test(entry.name);
}

function loose(path: string): string {
  return path.normalize('NFC').toLowerCase();
}
