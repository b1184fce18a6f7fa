import type { DictEntry } from '../../../dict/dict_entry.ts';
import type { DictService } from '../../../dict/dict_service.ts';

interface Started {
  readonly dictionary: DictService;
  readonly word: string;
  readonly entry: Promise<DictEntry | undefined>;
}

/** Looks a word up while its tap may still become a double one: its card then comes in the same frame as its mark. */
export class EarlyLookup {
  /** A hyphenated word and its part under the finger. */
  private _started: readonly Started[] = [];

  start(dictionary: DictService, word: string): Promise<DictEntry | undefined> {
    const known = this._find(dictionary, word);
    if (known) return known.entry;
    const entry = dictionary.lookup(word);
    // A failure is for the card to tell, if one comes.
    entry.catch(() => {});
    this._started = [{ dictionary, word, entry }, ...this._started.slice(0, 1)];
    return entry;
  }

  lookUp(dictionary: DictService, word: string): Promise<DictEntry | undefined> {
    const known = this._find(dictionary, word);
    this._started = [];
    return known ? known.entry : dictionary.lookup(word);
  }

  private _find(dictionary: DictService, word: string): Started | undefined {
    return this._started.find((started) => started.dictionary === dictionary && started.word === word);
  }
}
