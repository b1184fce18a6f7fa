import type { RecordChanges, Records } from './records.ts';

/** Records that live as long as the page: where the browser refuses to store any, and in tests. */
export class MemoryRecords implements Records {
  /** `_beforeChange` may refuse a change by throwing; nothing has happened then. */
  constructor(
    private readonly _texts = new Map<string, string>(),
    private readonly _beforeChange: (change: string) => void = () => {},
  ) {}

  async get(key: string): Promise<string | undefined> {
    return this._texts.get(key);
  }

  async getAll(keys: readonly string[]): Promise<readonly (string | undefined)[]> {
    return keys.map((key) => this._texts.get(key));
  }

  async *find(prefix: string): AsyncGenerator<readonly [string, string]> {
    for (const key of await this.keys()) if (key.startsWith(prefix)) yield [key, this._texts.get(key)!];
  }

  async keys(): Promise<readonly string[]> {
    return [...this._texts.keys()].sort();
  }

  async setAll(changes: RecordChanges): Promise<void> {
    this._beforeChange(`records ${Object.keys(changes).join(', ')}`);
    // As in the browser, which refuses what can't be copied.
    for (const [key, text] of Object.entries(structuredClone(changes))) {
      if (text === undefined) this._texts.delete(key);
      else this._texts.set(key, text);
    }
  }
}
