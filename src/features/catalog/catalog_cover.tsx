import { AppScope } from '../../app/app_scope.ts';
import type { BookSummary } from '../../data/book_summary.ts';
import { BookCover } from '../../ui/books/book_cover.tsx';
import { useViewContext } from '../../ui/view_context.ts';

/** A cover from the service, filling its place. Given a book, its title and author stand in for a missing picture. */
export function CatalogCover({ book, url }: { readonly book?: BookSummary; readonly url?: string }) {
  const { bookRepository } = AppScope.of(useViewContext());
  return (
    <BookCover
      coverUrl={url ?? book?.coverUrl ?? ''}
      title={book?.originalTitle ?? ''}
      author={book?.author ?? ''}
      resolver={bookRepository.resolveUrl}
      headers={bookRepository.authHeaders}
    />
  );
}
