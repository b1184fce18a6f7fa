import type { DictEntry } from '../dict_entry.ts';
import { Dictionary, isDamage, prepareSqlite } from './dictionary.ts';
import type { ByteSource } from './read_only_vfs.ts';
import { inMemory } from './read_only_vfs.ts';

/** `absent`: the thread can't get at the file and needs its content. `damaged`: it is no dictionary. */
export type Opening = 'open' | 'absent' | 'damaged';

/** What the dictionary thread does, each dictionary named by the path of its file. */
export class DictionaryJobs {
  private readonly _dictionaries = new Map<string, Dictionary>();

  constructor(private readonly _openFile: (path: string) => Promise<ByteSource | undefined>) {}

  run(job: DictionaryJob, input: readonly unknown[]): Promise<unknown> {
    return (this[job] as (...given: readonly unknown[]) => Promise<unknown>)(...input);
  }

  async prepare(): Promise<void> {
    await prepareSqlite();
  }

  async open(path: string, content?: Blob): Promise<Opening> {
    const source = content ? inMemory(new Uint8Array(await content.arrayBuffer())) : await this._openFile(path);
    if (!source) return 'absent';
    const dictionary = await Dictionary.open(source);
    if (!dictionary) return 'damaged';
    this._dictionaries.set(path, dictionary);
    return 'open';
  }

  async lookup(path: string, word: string): Promise<DictEntry | undefined | 'damaged'> {
    try {
      return this._dictionaries.get(path)!.lookup(word);
    } catch (error) {
      if (isDamage(error)) return 'damaged';
      throw error;
    }
  }

  async isPackOf(path: string, lang: string): Promise<boolean> {
    return this._dictionaries.get(path)!.isPackOf(lang);
  }

  /** Lets go of the file: nobody can replace or delete it while it is open. */
  async close(path: string): Promise<void> {
    this._dictionaries.get(path)?.close();
    this._dictionaries.delete(path);
  }
}

export type DictionaryJob = 'prepare' | 'open' | 'lookup' | 'isPackOf' | 'close';

export interface DictionaryRequest {
  readonly id: number;
  readonly job: DictionaryJob;
  readonly input: readonly unknown[];
}

export type DictionaryReply =
  { readonly id: number; readonly value: unknown } | { readonly id: number; readonly failure: string };
