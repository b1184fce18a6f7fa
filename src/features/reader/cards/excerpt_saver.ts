import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { saveExcerpt } from '../../../data/vocab/book_excerpts.ts';
import { VocabDraft } from '../../../data/vocab/vocab_draft.ts';
import { type CardContext, targetLangOf } from './card_context.ts';

/** In code points. */
export const longestExcerpt = 2000;

type SaveState = 'idle' | 'saving' | 'saved' | 'queued';
type SaveOutcome = 'saved' | 'queued' | 'tooLong' | 'failed';

/** Keeps a sentence or paragraph, once. A save goes on to its end when the card is closed meanwhile. */
export class ExcerptSaver extends ChangeNotifier {
  private _state: SaveState = 'idle';
  private _gloss = '';
  private _lacksGloss = false;

  constructor(
    private readonly _context: CardContext,
    private readonly _entryType: 'sentence' | 'paragraph',
  ) {
    super();
  }

  get state(): SaveState {
    return this._state;
  }

  /** Undefined where there is nothing to tell: it was saved before, or the book is another reader's by now. */
  async save(): Promise<SaveOutcome | undefined> {
    const context = this._context;
    if (this._state !== 'idle' || !context.isCurrent()) return undefined;
    if ([...context.hit.text].length > longestExcerpt) return 'tooLong';
    this._show('saving');
    const lacksGloss = this._gloss === '';
    const outcome = await this._store();
    const isKept = outcome !== 'failed' && context.isCurrent();
    this._show(isKept ? outcome : 'idle');
    if (isKept) {
      context.onSaved();
      this._lacksGloss = lacksGloss;
      this._addGloss();
    }
    return context.isCurrent() ? outcome : undefined;
  }

  /** Takes a finished translation, or none; an excerpt that was saved without one gets it now. */
  setGloss(gloss: string): void {
    this._gloss = gloss;
    this._addGloss();
  }

  private _addGloss(): void {
    if (!this._lacksGloss || this._gloss === '' || !this._context.isCurrent()) return;
    this._lacksGloss = false;
    void this._store();
  }

  private async _store(): Promise<'saved' | 'queued' | 'failed'> {
    const { hit, bookId, bookKey, sourceLang } = this._context;
    const draft = new VocabDraft({
      surface: hit.text,
      gloss: this._gloss,
      bookId,
      contextSentence: hit.context,
      entryType: this._entryType,
      contextCfi: hit.cfi,
      sourceLang,
      targetLang: targetLangOf(this._context),
    });
    try {
      return await saveExcerpt(this._context, bookKey, draft);
    } catch (error) {
      debugLog(`An excerpt was not saved: ${describeError(error)}`);
      return 'failed';
    }
  }

  private _show(state: SaveState): void {
    this._state = state;
    this.notifyListeners();
  }
}
