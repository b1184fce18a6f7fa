import { KeyedQueue } from '../../common/async/keyed_queue.ts';
import type { FileData, FileRoot, Files } from './files.ts';
import { copyOf, fileKey } from './files.ts';
import type { WebDatabase } from './web_database.ts';

/**
 * Files in the database, for browsers that let a page write no others. A row's key tells the file's name and length,
 * which are asked for often, and a browser reads a row whole.
 */
export class DatabaseFiles implements Files {
  private readonly _changes = new KeyedQueue();

  constructor(
    private readonly _database: WebDatabase,
    private readonly _beforeChange: () => void,
  ) {}

  /** Whether any file is here. */
  async inUse(): Promise<boolean> {
    return (await this._database.read('files', (store) => store.count())) > 0;
  }

  /** Removes the temporary files of an ended run. */
  clearLeftovers(): Promise<void> {
    return this._remove(within('temporary'));
  }

  async exists(root: FileRoot, path: string): Promise<boolean> {
    return (await this.length(root, path)) !== undefined;
  }

  async length(root: FileRoot, path: string): Promise<number | undefined> {
    const row = named(fileKey(root, path));
    return (await this._database.read('files', (store) => store.getKey(row)))?.[1];
  }

  async read(root: FileRoot, path: string): Promise<Uint8Array<ArrayBuffer>> {
    const key = fileKey(root, path);
    const content = await this._database.read('files', (store) => store.get(named(key)));
    if (!content) throw new DOMException(`There is no file ${key}.`, 'NotFoundError');
    return new Uint8Array(content);
  }

  async readText(root: FileRoot, path: string): Promise<string> {
    return new TextDecoder().decode(await this.read(root, path));
  }

  async blob(root: FileRoot, path: string): Promise<Blob> {
    return new Blob([await this.read(root, path)]);
  }

  forWorker(root: FileRoot, path: string): Promise<Uint8Array<ArrayBuffer>> {
    return this.read(root, path);
  }

  write(root: FileRoot, path: string, data: FileData): Promise<void> {
    const key = fileKey(root, path);
    return this._changes.run([key], async () => {
      this._beforeChange();
      await this._put(key, await copyOf(data));
    });
  }

  rename(root: FileRoot, from: string, to: string): Promise<void> {
    const source = fileKey(root, from);
    const target = fileKey(root, to);
    return this._changes.run([source, target], async () => {
      const { buffer } = await this.read(root, from);
      await this._put(target, buffer, source);
    });
  }

  remove(root: FileRoot, path: string): Promise<void> {
    const key = fileKey(root, path);
    return this._changes.run([key], () => this._remove(named(key), within(key)));
  }

  async list(root: FileRoot, path: string): Promise<readonly string[]> {
    const folder = path === '' ? root : fileKey(root, path);
    const keys = await this._database.read('files', (store) => store.getAllKeys(within(folder)));
    return [...new Set(keys.map(([key]) => key.slice(folder.length + 1).split('/')[0]!))].sort();
  }

  /** Takes the place of what has that name, and of `source` if it is moved. */
  private async _put(key: string, content: ArrayBuffer, source = key): Promise<void> {
    this._beforeChange();
    await this._database.write('files', (store) =>
      Promise.all([
        store.delete(named(source)),
        store.delete(named(key)),
        store.put(content, [key, content.byteLength]),
      ]),
    );
  }

  private async _remove(...rows: readonly IDBKeyRange[]): Promise<void> {
    this._beforeChange();
    await this._database.write('files', (store) => Promise.all(rows.map((range) => store.delete(range))));
  }
}

const named = (key: string) => IDBKeyRange.bound([key], [key, Infinity]);
/** What lies in a folder, however deep. */
const within = (folder: string) => IDBKeyRange.bound([`${folder}/`], [`${folder}/\uffff`]);
