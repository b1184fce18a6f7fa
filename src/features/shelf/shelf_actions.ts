import { CoreScope } from '../../app/core_scope.ts';
import { confirmImportedRemove, openBookDetail, showGroupDialog } from '../../app/routes.tsx';
import { shelfDownloadErrorText, shelfOperationErrorText } from '../../app/shelf_error_texts.ts';
import { withTimeLimit } from '../../common/async/time_limit.ts';
import { ValueNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { englishCount } from '../../common/format/english_count.ts';
import type { LibraryBook } from '../../data/library/library_book.ts';
import { buildShareText } from '../../data/library/share_text.ts';
import { safeAreaInsets } from '../../platform/safe_area.ts';
import { shareText } from '../../platform/share.ts';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../ui/view_context.ts';
import type { ShelfContents } from './shelf_contents.ts';
import { needsDownload, type ShelfDownloads } from './shelf_downloads.ts';

/** A browser shares only shortly after a tap. */
const descriptionTimeLimit = 1500;
const catchUpInterval = 500;
/** Toasts stand clear of the action bar, which has two rows in the catalogue. */
const actionRowHeight = 88;

/** What can be done with the selected books: one action at a time, one book after the other. */
export class ShelfActions {
  readonly busy = new ValueNotifier(false);
  private readonly _scope: CoreScope;

  constructor(
    private readonly _context: ViewContext,
    private readonly _contents: ShelfContents,
    private readonly _downloads: ShelfDownloads,
  ) {
    this._scope = CoreScope.of(_context);
  }

  get allPinned(): boolean {
    return this._all(({ pinnedAt }) => pinnedAt);
  }

  get allFinished(): boolean {
    return this._all(({ finishedAt }) => finishedAt);
  }

  readonly pin = (): Promise<void> =>
    this._run('Could not pin the books. Try again.', async (books) => {
      const { library } = this._scope;
      const { tr } = this._context;
      const unpin = this.allPinned;
      await this._each(books, (id) => (unpin ? library.unpin(id) : library.pin(id)));
      this._done(unpin ? tr('已取消置顶', 'Unpinned') : tr('已置顶', 'Pinned'));
    });

  readonly finish = (): Promise<void> =>
    this._run('Could not mark the books. Try again.', async (books) => {
      const { tr } = this._context;
      const undo = this.allFinished;
      await this._each(books, (id) => this._scope.library.markFinished(id, !undo));
      this._done(undo ? tr('已取消读完', 'Marked as unfinished') : tr('已标记读完', 'Marked as finished'));
    });

  readonly groupTo = (): Promise<void> =>
    this._run('Could not move the books. Try again.', async (books) => {
      const { library } = this._scope;
      const { tr } = this._context;
      const allowUngroup = this._contents.group !== undefined || this._all(({ groupId }) => groupId);
      const choice = await showGroupDialog(this._context, library, { allowUngroup });
      if (!choice || !this._context.mounted) return;
      const group = choice.groupId === undefined ? undefined : library.group(choice.groupId);
      // Another device may have deleted it while the dialog was open; its books would be in no cell.
      if (choice.groupId !== undefined && !group) return this.toast(tr('分组不存在', 'Group not found.'));
      await this._each(books, (id) => library.moveToGroup(id, group?.id));
      this._done(
        group ? tr(`已移动到「${group.name}」`, `Moved to “${group.name}”`) : tr('已移出分组', 'Removed from group'),
      );
    });

  readonly remove = (): Promise<void> =>
    this._run('Could not remove the book. Try again.', async (books) => {
      const { tr } = this._context;
      const imported = books.filter((book) => book.imported);
      if (!(await confirmImportedRemove(this._context, imported)) || !this._context.mounted) return;
      await this._each(books, (id) => this._scope.library.removeFromShelf(id));
      this._done(
        imported.length > 0 ? tr('已删除导入书', 'Imported books deleted') : tr('已移出书架', 'Removed from bookshelf'),
      );
    });

  readonly showDetail = (): void => {
    const { id, bookId } = this._contents.selectedBooks[0]!;
    this._contents.selection.end();
    void openBookDetail(this._context, bookId ?? id);
  };

  readonly share = async (): Promise<void> => {
    const book = this._contents.selectedBooks[0]!;
    const { tr, isEnglish: english } = this._context;
    this.busy.value = true;
    const description = book.description || (await this._fetchDescription(book));
    this.busy.value = false;
    if (!this._context.mounted) return;
    this._contents.selection.end();
    // The bar must be gone before the system's sheet freezes the page.
    await new Promise((resolve) => setTimeout(resolve));
    if (this._context.mounted && !(await shareText(buildShareText(book, { description, english }))))
      this.toast(tr('此设备不支持分享', 'Sharing is not available on this device.'));
  };

  readonly download = async (): Promise<void> => {
    const { tr } = this._context;
    const candidates = this._contents.selectedBooks.filter(needsDownload);
    this._contents.selection.end();
    if (candidates.length === 0) return this.toast(tr('已在本地', 'Already on this device'));
    let count = 0;
    for (const { bookId } of candidates) if (bookId !== undefined && (await this.fetch(bookId))) count++;
    if (count === candidates.length) this.toast(tr('已下载到本地', 'Downloaded to this device'));
    else if (count > 0) this.toast(tr(`已下载 ${count} 本`, `Downloaded ${englishCount(count, 'book')}`));
  };

  /** The book with its file on the device; none when that failed, which a toast says. */
  async fetch(bookId: string): Promise<LibraryBook | undefined> {
    try {
      return await this._downloads.fetch(bookId);
    } catch (error) {
      debugLog(`A book was not downloaded: ${describeError(error)}`);
      this.toast(shelfDownloadErrorText(this._context, error));
      return undefined;
    }
  }

  toast(text: string): void {
    const { selection, isCatalog } = this._contents;
    const aboveBar = (isCatalog ? 2 : 1) * actionRowHeight + safeAreaInsets.value.bottom;
    const bottomClearance = selection.active ? aboveBar : 0;
    if (this._context.mounted) showVunaToast(this._context, text, { bottomClearance });
  }

  private _all(has: (book: LibraryBook) => unknown): boolean {
    const books = this._contents.selectedBooks;
    return books.length > 0 && books.every(has);
  }

  /** A failure keeps the selection, and the books before it keep their change. */
  private async _run(englishFallback: string, action: (books: readonly LibraryBook[]) => Promise<void>): Promise<void> {
    if (this.busy.value) return;
    this.busy.value = true;
    try {
      await action(this._contents.selectedBooks);
    } catch (error) {
      debugLog(`An action on the shelf failed: ${describeError(error)}`);
      this.toast(shelfOperationErrorText(this._context, error, englishFallback));
    }
    this.busy.value = false;
  }

  private async _each(books: readonly LibraryBook[], change: (id: string) => Promise<void>): Promise<void> {
    let release = this._contents.hold();
    // A catalogue book's change waits for the service, which may take long; the page must not stand still meanwhile.
    const catchUp = setInterval(() => {
      release();
      release = this._contents.hold();
    }, catchUpInterval);
    try {
      for (const { id } of books) await change(id);
    } finally {
      clearInterval(catchUp);
      release();
    }
  }

  private _done(text: string): void {
    this._contents.selection.end();
    const unsaved = this._context.tr('已更改，但未能保存到本机', 'Changed, but not saved on this device.');
    this.toast(this._scope.library.writeRefused ? unsaved : text);
  }

  private async _fetchDescription({ bookId }: LibraryBook): Promise<string> {
    if (bookId === undefined) return '';
    try {
      return (await withTimeLimit(this._scope.bookRepository.getBook(bookId), descriptionTimeLimit)).description ?? '';
    } catch (error) {
      debugLog(`A book is shared without its description: ${describeError(error)}`);
      return '';
    }
  }
}
