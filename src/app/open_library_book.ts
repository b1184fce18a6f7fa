import type { LibraryBook } from '../data/library/library_book.ts';
import type { ViewContext } from '../ui/view_context.ts';
import { openBookDetail, openReader } from './routes.tsx';

/** Opens a book of the library that is on the device; else its page, where it can be downloaded. */
export function openLibraryBook(context: ViewContext, book: LibraryBook): void {
  if (book.imported || book.downloaded) void openReader(context, book.toShelfBook());
  else if (book.bookId !== undefined) void openBookDetail(context, book.bookId);
}
