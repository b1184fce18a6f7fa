import { KeyedQueue } from '../../common/async/keyed_queue.ts';
import type { FileData, FileRoot, Files } from './files.ts';
import { copyOf, fileKey } from './files.ts';

/** Files that live as long as the page: where the browser refuses to store any, and in tests. */
export class MemoryFiles implements Files {
  private readonly _changes = new KeyedQueue();

  /** `_beforeChange` may refuse a change by throwing; nothing has happened then. */
  constructor(
    private readonly _contents = new Map<string, Uint8Array<ArrayBuffer>>(),
    private readonly _beforeChange: (change: string) => void = () => {},
  ) {}

  async exists(root: FileRoot, path: string): Promise<boolean> {
    return this._contents.has(fileKey(root, path));
  }

  async length(root: FileRoot, path: string): Promise<number | undefined> {
    return this._contents.get(fileKey(root, path))?.length;
  }

  async read(root: FileRoot, path: string): Promise<Uint8Array<ArrayBuffer>> {
    return this._content(fileKey(root, path)).slice();
  }

  async readText(root: FileRoot, path: string): Promise<string> {
    return new TextDecoder().decode(this._content(fileKey(root, path)));
  }

  async blob(root: FileRoot, path: string): Promise<Blob> {
    return new Blob([this._content(fileKey(root, path))]);
  }

  forWorker(root: FileRoot, path: string): Promise<Blob> {
    return this.blob(root, path);
  }

  write(root: FileRoot, path: string, data: FileData): Promise<void> {
    const key = fileKey(root, path);
    return this._changes.run([key], async () => {
      const content = new Uint8Array(await copyOf(data));
      this._beforeChange(`write ${key}`);
      this._contents.set(key, content);
    });
  }

  rename(root: FileRoot, from: string, to: string): Promise<void> {
    const source = fileKey(root, from);
    const target = fileKey(root, to);
    return this._changes.run([source, target], async () => {
      const content = this._content(source);
      this._beforeChange(`rename ${source} to ${target}`);
      this._contents.delete(source);
      this._contents.set(target, content);
    });
  }

  remove(root: FileRoot, path: string): Promise<void> {
    const key = fileKey(root, path);
    return this._changes.run([key], async () => {
      this._beforeChange(`remove ${key}`);
      for (const name of [...this._contents.keys()]) {
        if (name === key || name.startsWith(`${key}/`)) this._contents.delete(name);
      }
    });
  }

  async list(root: FileRoot, path: string): Promise<readonly string[]> {
    const folder = path === '' ? `${root}/` : `${fileKey(root, path)}/`;
    const names = [...this._contents.keys()].filter((key) => key.startsWith(folder));
    return [...new Set(names.map((key) => key.slice(folder.length).split('/')[0]!))].sort();
  }

  private _content(key: string): Uint8Array<ArrayBuffer> {
    const content = this._contents.get(key);
    if (!content) throw new DOMException(`There is no file ${key}.`, 'NotFoundError');
    return content;
  }
}
