import { DictionaryDamagedError } from './dict_damage.ts';
import type { DictEntry } from './dict_entry.ts';
import type { DictionaryThread } from './thread/dictionary_thread.ts';

/** A dictionary that is open for look-ups. */
export interface DictService {
  /** Undefined when the word has no entry; rejects when the dictionary can't be read. */
  lookup(word: string): Promise<DictEntry | undefined>;
}

/** A dictionary in a database file. */
export class SqliteDictService implements DictService {
  private constructor(
    private readonly _thread: DictionaryThread,
    private readonly _path: string,
    private readonly _mend: () => Promise<boolean>,
  ) {}

  /** `mend` is called when the file proves damaged; true means that it is whole again, and worth one more try. */
  static async open(thread: DictionaryThread, path: string, mend: () => Promise<boolean>): Promise<SqliteDictService> {
    const service = new SqliteDictService(thread, path, mend);
    await service._mending(() => thread.open(path));
    return service;
  }

  lookup(word: string): Promise<DictEntry | undefined> {
    return this._mending(() => this._thread.lookup(this._path, word));
  }

  private async _mending<T>(read: () => Promise<T>): Promise<T> {
    try {
      return await read();
    } catch (error) {
      if (error instanceof DictionaryDamagedError && (await this._mend())) return read();
      throw error;
    }
  }
}
