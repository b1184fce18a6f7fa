/*
 * Loads a book's detail from the service, keeps it for the page and runs the reader's actions
 * against it. Construction starts the first load; shelving and rating later put a changed copy
 * into `detail`, whose callback notifies the page. Shelving, downloading and rating each raise a
 * flag before they wait and lower it afterwards, so a second tap in between returns early.
 * Failures of these three end as a log line and a toast, while a failed load stays in `detail` for
 * the page to show.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import { openReader } from '../../../app/routes.tsx';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import { type BookDetail, ratingFrom } from '../../../data/library/book_detail.ts';
import { LibraryBook } from '../../../data/library/library_book.ts';
import { buildShareText } from '../../../data/library/share_text.ts';
import { shareText } from '../../../platform/share.ts';
import type { ViewContext } from '../../../ui/view_context.ts';
import { openErrorText, rateErrorText, removeErrorText } from './detail_error_texts.ts';
import { DetailVisit } from './detail_visit.ts';
import { rateBook } from './rate_book.ts';

/**
 * A catalogue book on its page: what the service tells of it, and what the reader does with it. `onShelf`, `progress`
 * and `canRate` also change with the library, which this doesn't pass on: it notifies with every page that is turned.
 */
export class BookDetailState extends ChangeNotifier {
  /**
   * Notifies through this object, so the page listens in one place for the load and for the flags
   * below.
   */
  readonly detail = new LatestLoad<BookDetail>(() => this.notifyListeners());
  shelfBusy = false;
  ratingBusy = false;
  downloading = false;
  /** None until the download has told of its progress. */
  downloadFraction: number | undefined;
  private readonly _scope: CoreScope;
  private readonly _visit: DetailVisit;

  constructor(
    private readonly _context: ViewContext,
    private readonly _bookId: string,
  ) {
    super();
    this._scope = CoreScope.of(_context);
    this._visit = new DetailVisit(_context);
    void this.load();
  }

  get onShelf(): boolean {
    // The library's entry wins even when it says false, as `??` passes over null and undefined
    // alone. A book taken off the shelf here stays off, though the loaded detail may still say
    // true.
    return this._entry?.onShelf ?? this.detail.value?.my.onShelf ?? false;
  }

  get progress(): number {
    const { finished = false, progress = 0 } = this.detail.value?.my ?? {};
    // A finished book counts as 1 wherever its place is. Otherwise the further place wins: 0.3 in
    // the library and 0.5 from the service give 0.5.
    return finished ? 1 : Math.max(this._entry?.progress ?? 0, progress);
  }

  get myRating(): string | undefined {
    return this.detail.value?.my.rating;
  }

  get canRate(): boolean {
    // The service judges by the place: a book that was only marked as finished may not be rated.
    const { canRate = false, progress = 0 } = this.detail.value?.my ?? {};
    // Either the service's permission or a place at `ratingFrom` is enough. The library's place
    // counts too, so rating opens up without a reload while the service has an older place.
    return canRate || Math.max(this._entry?.fraction ?? 0, progress) >= ratingFrom;
  }

  readonly load = async (): Promise<void> => {
    const outcome = await this.detail.load(() => this._scope.bookRepository.getBook(this._bookId));
    // A failed load leaves no history entry. The reload after reading passes here as well and
    // records the visit again.
    if (outcome === 'loaded') this._visit.record(this.detail.value!.book);
  };

  readonly toggleShelf = async (): Promise<void> => {
    const { book } = this.detail.value ?? {};
    // Without a loaded detail there is no book to hand to the library, so the tap does nothing.
    if (!book || this.shelfBusy) return;
    const { library } = this._scope;
    const { tr } = this._context;
    // The goal is fixed before the wait. The getter follows the library, so reading it again
    // afterwards could give the new state and word the message for the opposite action.
    const onShelf = !this.onShelf;
    this.shelfBusy = true;
    this.notifyListeners();
    try {
      // Adding takes the service's plain id, removing takes the library's own: book 42 is removed
      // as `srv_42`.
      await (onShelf ? library.addToShelf(book.id, { book }) : library.removeFromShelf(`srv_${book.id}`));
      // Read again after the wait, since a rating or a reload may have replaced the detail
      // meanwhile. Copying from the older one would undo that.
      const detail = this.detail.value!;
      this.detail.set(detail.copyWith({ my: detail.my.copyWith({ onShelf }) }));
      this._visit.toast(onShelf ? tr('已加入书架', 'Added to bookshelf') : tr('已移出书架', 'Removed from bookshelf'));
    } catch (error) {
      this._fail(
        error,
        onShelf ? tr('加入失败，请稍后重试', "Couldn't add. Try again later.") : removeErrorText(this._context),
      );
    }
    // Stands after the catch, so the button is freed after a failure too.
    this.shelfBusy = false;
    this.notifyListeners();
  };

  readonly startReading = async (): Promise<void> => {
    const detail = this.detail.value;
    if (!detail || this.downloading) return;
    const { library, bookRepository } = this._scope;
    // No fraction yet, so the button has a label without a percentage until `onProgress` brings
    // one.
    this._showDownload(true);
    try {
      const onProgress = (fraction: number) => this._showDownload(true, fraction);
      const entry = await library.ensureDownloaded(detail, bookRepository, { onProgress });
      // A reader who has gone on may be in another book by now, which this one would close.
      if (this._visit.isOpen && this._context.isTopRoute) void this._read(entry);
    } catch (error) {
      this._fail(error, openErrorText(this._context, error));
    }
    // Reached after success and failure alike. `_read` isn't awaited, so the button doesn't stay
    // busy for as long as the book is being read.
    this._showDownload(false);
  };

  /** The rating that is chosen already is taken back. */
  readonly rate = async (rating: string): Promise<void> => {
    const { book } = this.detail.value ?? {};
    // A reader who has rated before may change or withdraw the rating even where `canRate` is
    // false.
    if (!book || this.ratingBusy || (!this.canRate && this.myRating === undefined)) return;
    this.ratingBusy = true;
    this.notifyListeners();
    // The catch turns a failure into a toast and lets the lines below run, so `ratingBusy` doesn't
    // stay set.
    await rateBook(this._context, {
      bookId: book.id,
      rating,
      withdraw: rating === this.myRating,
      // Asked again after each longer wait inside `rateBook`, which stops there once the page is
      // closing or gone.
      isWanted: () => this._visit.isOpen,
      onDetail: (detail) => this.detail.set(detail),
      toast: this._visit.toast,
    }).catch((error: unknown) => this._fail(error, rateErrorText(this._context, error)));
    this.ratingBusy = false;
    this.notifyListeners();
  };

  readonly share = async (): Promise<void> => {
    const detail = this.detail.value;
    if (!detail) return;
    const { tr, isEnglish: english } = this._context;
    // A book that isn't in the library can be shared too: an entry is made up from the detail for
    // the text and isn't stored.
    const book = this._entry ?? new LibraryBook({ ...detail.book });
    if (!(await shareText(buildShareText(book, { description: detail.description, english }))))
      this._visit.toast(tr('此设备不支持分享', 'Sharing is not available on this device.'));
  };

  override dispose(): void {
    // The visit ends first, so an action still under way finds `isOpen` false and shows no toast
    // over the next page.
    this._visit.dispose();
    this.detail.dispose();
    super.dispose();
  }

  private get _entry(): LibraryBook | undefined {
    // Until the detail is in, the id the page was opened with has to do; afterwards the service's
    // own id decides.
    return this._scope.library.byBookId(this.detail.value?.book.id ?? this._bookId);
  }

  /** The book can be rated on the reading screen too. */
  private async _read(entry: LibraryBook): Promise<void> {
    await openReader(this._context, entry.toShelfBook());
    // Waits for the reader to be left, then loads anew unless this page went away in the meantime.
    if (this._visit.isOpen) await this.load();
  }

  private _showDownload(downloading: boolean, fraction?: number): void {
    // Leaving `fraction` out clears the old one, so the next download doesn't begin with the last
    // percentage.
    this.downloading = downloading;
    this.downloadFraction = fraction;
    this.notifyListeners();
  }

  private _fail(error: unknown, text: string): void {
    debugLog(`On the page of book ${this._bookId}: ${describeError(error)}`);
    this._visit.toast(text);
  }
}
