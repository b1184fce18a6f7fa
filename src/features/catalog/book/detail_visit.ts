import { CoreScope } from '../../../app/core_scope.ts';
import { logFailure } from '../../../common/debug_log.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import { VunaToast } from '../../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';

/** Clear of the page's two buttons, also where their labels take two lines. */
const bottomClearance = 112;

/** The reader's stay on a book's page: it goes into the history, and the page's messages end with it. */
export class DetailVisit {
  private readonly _toast = new VunaToast();
  private _hasEnded = false;

  constructor(private readonly _context: ViewContext) {}

  get isOpen(): boolean {
    return !this._hasEnded && !this._context.route.closing;
  }

  /** The history is a courtesy: the page shows without it. */
  record({ id, displayTitle: title, author, coverUrl }: BookSummary | LibraryBook): void {
    CoreScope.of(this._context)
      .browseHistory.record({ id, title, author, coverUrl })
      .catch(logFailure('A visit was not noted'));
  }

  readonly toast = (text: string): void => {
    if (this.isOpen) this._toast.show(this._context, text, { bottomClearance });
  };

  dispose(): void {
    this._hasEnded = true;
    this._toast.dismiss();
  }
}
