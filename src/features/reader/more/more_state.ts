import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import type { BookDetail } from '../../../data/library/book_detail.ts';

/** What the catalogue offers for one of its books. */
export interface CatalogBook {
  /** The reader's own, as far as the screen knows it. */
  readonly rating?: string | undefined;
  readonly progressAllowsRating: boolean;
  readonly loadDetail: () => Promise<BookDetail>;
  /** The details have told of a rating that was given elsewhere. */
  readonly onRatingFound: (rating: string) => void;
  /** True when it was accepted; it tells the reader of a refusal itself. */
  readonly submitRating: (rating: string) => Promise<boolean>;
}

/** A catalogue book's details and its reader's rating, while the "more" sheet is open. */
export class MoreState extends ChangeNotifier {
  readonly detail = new LatestLoad<BookDetail>(() => this.notifyListeners());
  rating: string | undefined;
  submitting = false;

  constructor(private readonly _book: CatalogBook | undefined) {
    super();
    this.rating = _book?.rating;
    void this.load();
  }

  /** Details that are only renewed show no progress. */
  get loading(): boolean {
    return this.detail.loading && !this.detail.value;
  }

  get ratingAllowed(): boolean {
    return Boolean(this._book?.progressAllowsRating || this.detail.value?.my.canRate || this.rating);
  }

  async load(): Promise<void> {
    if (!this._book || (await this.detail.load(this._book.loadDetail)) !== 'loaded') return;
    const { rating } = this.detail.value!.my;
    if (!rating) return;
    this.rating = rating;
    this._book.onRatingFound(rating);
    this.notifyListeners();
  }

  async rate(choice: string): Promise<void> {
    if (!this._book || this.submitting || choice === this.rating) return;
    this.submitting = true;
    this.notifyListeners();
    const isAccepted = await this._book.submitRating(choice).catch((error: unknown) => {
      debugLog(`Rating failed: ${describeError(error)}`);
      return false;
    });
    this.submitting = false;
    if (isAccepted && !this.disposed) {
      this.rating = choice;
      // For the new counts. It also drops a load under way, whose reply would bring the old rating back.
      void this.detail.load(this._book.loadDetail);
    }
    this.notifyListeners();
  }

  override dispose(): void {
    this.detail.dispose();
    super.dispose();
  }
}
