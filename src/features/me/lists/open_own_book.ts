import { AppScope } from '../../../app/app_scope.ts';
import { openBookDetail, openReader } from '../../../app/routes.tsx';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { StateError } from '../../../common/errors.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import { isCatalogBook } from '../../../data/records/book_key.ts';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';

/** Leads to a book's page; in the edition that has no such pages, into the book. */
export function visitBook(context: ViewContext, bookKey: string): Promise<void> {
  return AppScope.of(context).edition === 'reader' ? openOwnBook(context, bookKey) : openBookDetail(context, bookKey);
}

/** Opens a book at a place, else where its reader left it. Ends when the reading screen has been closed. */
export async function openOwnBook(context: ViewContext, bookKey: string, cfi?: string): Promise<void> {
  const { tr } = context;
  try {
    const book = await bookOnDevice(context, bookKey);
    // A download takes its time, and the reader may be in another book by now.
    if (context.isTopRoute) await openReader(context, book.toShelfBook(), cfi);
  } catch (error) {
    debugLog(`The book did not open: ${describeError(error)}`);
    if (!context.mounted) return;
    showVunaToast(
      context,
      AppScope.of(context).edition === 'reader'
        ? tr('书籍打开失败，请检查本机文件', 'Could not open the book. Check the local file.')
        : tr('书籍打开失败，请检查网络或本机文件', 'Could not open the book. Check your connection or the local file.'),
    );
  }
}

async function bookOnDevice(context: ViewContext, bookKey: string): Promise<LibraryBook> {
  const { edition, library, bookRepository } = AppScope.of(context);
  const book = library.byKey(bookKey);
  if (book?.downloaded) return book;
  if (edition === 'reader' || !isCatalogBook(bookKey)) throw new StateError('The book is not on the device.');
  showVunaToast(context, context.tr('正在准备书籍…', 'Preparing the book…'));
  return library.ensureDownloaded(await bookRepository.getBook(bookKey), bookRepository);
}
