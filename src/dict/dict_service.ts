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
  ) {}

  static async open(thread: DictionaryThread, path: string): Promise<SqliteDictService> {
    await thread.open(path);
    return new SqliteDictService(thread, path);
  }

  lookup(word: string): Promise<DictEntry | undefined> {
    return this._thread.lookup(this._path, word);
  }
}
