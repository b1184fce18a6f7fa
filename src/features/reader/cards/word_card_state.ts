import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import type { WordDetail } from '../../../data/translate/translate_events.ts';
import { VocabDraft } from '../../../data/vocab/vocab_draft.ts';
import { VocabQueuedException } from '../../../data/vocab/vocab_repository.ts';
import type { DictEntry } from '../../../dict/dict_entry.ts';
import type { DictService } from '../../../dict/dict_service.ts';
import { afterFrame } from '../../../engine/reader/context/after_frame.ts';
import { type CardContext, targetLangOf, translateHit } from './card_context.ts';
import { EarlyLookup } from './early_lookup.ts';
import type { StreamedText } from './streamed_text.ts';

/** In UTF-16 units. */
const longestWord = 200;

/** The dictionary of the word's language, as far as that is known. */
type CardDictionary = DictService | 'opening' | 'none';

/** What the offline dictionary has to say; "waiting" while it is opened or searched. */
type Lookup = 'waiting' | 'noDictionary' | 'noEntry' | 'failed' | 'found';

export interface Example {
  readonly source: string;
  readonly translation: string;
}

/** A word with its dictionary entry and its meaning in context. Saves itself with the first meaning that is whole. */
export class WordCardState extends ChangeNotifier {
  readonly kind = 'word';
  readonly targetLang: string;
  /** Undefined when the reader wants no online meanings. */
  readonly gloss: StreamedText | undefined;
  private _dictionary: CardDictionary = 'opening';
  private _lookup: Lookup = 'waiting';
  private _entry: DictEntry | undefined;
  private _viewed = false;
  private _autoSaved = false;

  constructor(
    readonly context: CardContext,
    { aiRefine }: { readonly aiRefine: boolean },
    private readonly _early = new EarlyLookup(),
  ) {
    super();
    this.targetLang = targetLangOf(context);
    this.gloss = aiRefine ? translateHit(context) : undefined;
    this.gloss?.addListener(() => {
      if (this.gloss?.state.kind === 'done') this._answered();
    });
  }

  get lookup(): Lookup {
    return this._lookup;
  }

  get entry(): DictEntry | undefined {
    return this._entry;
  }

  get phonetic(): string | undefined {
    return this._entry?.phonetic || this._detail?.phonetic;
  }

  /** Of a word that the dictionary knows only in another form. */
  get baseForm(): string | undefined {
    return (this._entry?.surfaceForm !== undefined && this._entry.word) || undefined;
  }

  /** Only where the dictionary doesn't know how the form itself sounds. */
  get basePhonetic(): string | undefined {
    return this._entry?.phonetic ? undefined : this._entry?.basePhonetic;
  }

  get dictionaryExamples(): readonly Example[] {
    return this._entry?.examples.slice(0, 2).map(({ en, zh }) => ({ source: en, translation: zh })) ?? [];
  }

  /** Only where the dictionary has none of its own. */
  get aiExamples(): readonly Example[] {
    if (this._lookup === 'waiting' || this.dictionaryExamples.length > 0) return [];
    return this._detail?.examples.slice(0, 2) ?? [];
  }

  /** Another dictionary repeats the lookup, never the online request. */
  setDictionary(dictionary: CardDictionary): void {
    if (dictionary === this._dictionary) return;
    this._dictionary = dictionary;
    this._lookup = dictionary === 'none' ? 'noDictionary' : 'waiting';
    this._entry = undefined;
    this.notifyListeners();
    if (typeof dictionary !== 'string') void this._lookUp(dictionary);
  }

  override dispose(): void {
    this.gloss?.dispose();
    super.dispose();
  }

  private get _detail(): WordDetail | undefined {
    const state = this.gloss?.state;
    return state?.kind === 'done' ? state.done.detail : undefined;
  }

  private async _lookUp(dictionary: DictService): Promise<void> {
    let entry: DictEntry | undefined;
    let lookup: Lookup;
    try {
      entry = await this._early.lookUp(dictionary, this.context.hit.text);
      lookup = entry ? 'found' : 'noEntry';
    } catch (error) {
      debugLog(`A word was not looked up: ${describeError(error)}`);
      lookup = 'failed';
    }
    if (this.disposed || dictionary !== this._dictionary) return;
    this._entry = entry;
    this._lookup = lookup;
    this._answered();
  }

  private _answered(): void {
    this.notifyListeners();
    const meaning = this.gloss?.wholeText || this._entry?.translation;
    // The frame that shows the meaning doesn't wait for the records.
    if (meaning) void afterFrame().then(() => this._keep(meaning));
  }

  private _keep(meaning: string): void {
    if (!this.context.isCurrent()) return;
    if (!this._viewed) this.context.onTranslated();
    this._viewed = true;
    void this._autoSave(meaning);
  }

  private async _autoSave(gloss: string): Promise<void> {
    const { hit, bookId, sourceLang, vocabRepository } = this.context;
    if (this._autoSaved || hit.text.length > longestWord) return;
    this._autoSaved = true;
    try {
      await vocabRepository.add(
        new VocabDraft({ surface: hit.text, gloss, bookId, contextSentence: hit.context, sourceLang }),
      );
    } catch (error) {
      // The card's other meaning, if one is still to come, tries again.
      this._autoSaved = false;
      if (!(error instanceof VocabQueuedException)) debugLog(`A word was not saved: ${describeError(error)}`);
    }
  }
}
