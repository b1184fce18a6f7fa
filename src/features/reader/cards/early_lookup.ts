import type { DictEntry } from '../../../dict/dict_entry.ts';
import type { DictService } from '../../../dict/dict_service.ts';

interface Started {
  readonly dictionary: DictService;
  readonly word: string;
  readonly entry: Promise<DictEntry | undefined>;
}

/** Looks a word up while its tap may still become a double one: its card then comes in the same frame as its mark. */
export class EarlyLookup {
  private _started: Started | undefined;

  start(dictionary: DictService, word: string): void {
    const entry = dictionary.lookup(word);
    // A failure is for the card to tell, if one comes.
    entry.catch(() => {});
    this._started = { dictionary, word, entry };
  }

  lookUp(dictionary: DictService, word: string): Promise<DictEntry | undefined> {
    const started = this._started;
    this._started = undefined;
    return started?.dictionary === dictionary && started.word === word ? started.entry : dictionary.lookup(word);
  }
}
