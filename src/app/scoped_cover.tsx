import { BookCover, type BookCoverProps } from '../ui/books/book_cover.tsx';
import { useViewContext } from '../ui/view_context.ts';
import { CoreScope } from './core_scope.ts';

/** The cover beside a book's title, from the device or from the service. It fills its place. */
export function ScopedCover(book: Pick<BookCoverProps, 'coverUrl' | 'title'>) {
  const { resolveUrl, authHeaders } = CoreScope.of(useViewContext()).bookRepository;
  return <BookCover {...book} author="" wordless resolver={resolveUrl} headers={authHeaders} />;
}
