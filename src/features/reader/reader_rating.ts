import { rateBook, showRatingPrompt } from '../../app/routes.tsx';
import { debugLog, describeError, logFailure } from '../../common/debug_log.ts';
import type { PromptStore } from '../../data/settings/prompt_store.ts';
import type { ViewContext } from '../../ui/view_context.ts';
import { decideReaderExitPrompt } from './exit_prompt.ts';
import type { OpenReading } from './open_reading.ts';
import type { PlaceKeeper } from './place_keeper.ts';

/** The reader's rating of the open book, and the question for it on the way out. */
export class ReaderRating {
  /** As last read from the service, or sent to it. */
  mine: string | undefined;
  private _isSubmitting = false;
  private _isExiting = false;

  constructor(
    private readonly _context: ViewContext,
    private readonly _reading: OpenReading,
    private readonly _place: Pick<PlaceKeeper, 'fraction'>,
    private readonly _prompts: PromptStore,
  ) {}

  /** True when it was taken; says why not. `context` is the topmost route's, over which a sign-in would open. */
  async submit(rating: string, context = this._context): Promise<boolean> {
    const reading = this._reading;
    const bookId = reading.book?.bookId;
    if (bookId === undefined || this._isSubmitting || !reading.isCurrent()) return false;
    this._isSubmitting = true;
    try {
      return await rateBook(context, {
        bookId,
        rating,
        isWanted: () => reading.isCurrent(),
        onDetail: ({ my }) => (this.mine = my.rating),
        toast: (text) => reading.toast(() => text),
      });
    } catch (error) {
      debugLog(`A rating was not sent: ${describeError(error)}`);
      reading.toast(({ tr }) => tr('评价提交失败，请稍后重试', "Couldn't submit your rating. Try again later."));
      return false;
    } finally {
      this._isSubmitting = false;
    }
  }

  /** Closes the screen, unless the reader is asked for a rating and gives one. */
  async exit(): Promise<void> {
    if (this._isExiting) return;
    if (!this._isPromptDue) return this._context.route.close();
    this._isExiting = true;
    // Neither storage nor a sheet that can't be loaded may lock the reader in.
    const shrug = logFailure('Asking for a rating');
    this._prompts.markRatingPrompted(this._reading.bookKey).catch(shrug);
    const rating = await showRatingPrompt(this._context).catch(shrug);
    if (rating) await this.submit(rating);
    else this._context.route.close();
    this._isExiting = false;
  }

  private get _isPromptDue(): boolean {
    const { book, bookKey, imported } = this._reading;
    if (!book || !this._reading.isCurrent()) return false;
    const ratingPrompted = this._prompts.ratingPrompted.has(bookKey);
    const { fraction } = this._place;
    return decideReaderExitPrompt({ imported, fraction, rating: this.mine, ratingPrompted }) === 'rate';
  }
}
