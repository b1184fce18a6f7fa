import type { LibraryBook } from '../../data/library/library_book.ts';
import type { LibraryController } from '../../data/library/library_controller.ts';

/** What `library.byKey` answers, for thousands of questions: that one lists the whole library anew for each. */
export function booksByKey({ books }: Pick<LibraryController, 'books'>): ReadonlyMap<string, LibraryBook> {
  const byId = books.map((book) => [book.id, book] as const);
  return new Map([...byId, ...books.map((book) => [book.bookId ?? book.id, book] as const)]);
}
