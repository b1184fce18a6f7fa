import { CoreScope } from '../../app/core_scope.ts';
import { BookCover, type BookCoverLayout } from '../../ui/books/book_cover.tsx';
import { useViewContext } from '../../ui/view_context.ts';

export interface CatalogCoverProps {
  readonly book: { readonly originalTitle: string; readonly author: string; readonly coverUrl: string };
  readonly layout?: BookCoverLayout;
}

/** A cover from the service. The book's title and author stand in for a missing picture. */
export function CatalogCover({ book, layout = 'fixedBox' }: CatalogCoverProps) {
  const { bookRepository } = CoreScope.of(useViewContext());
  return (
    <BookCover
      coverUrl={book.coverUrl}
      title={book.originalTitle}
      author={book.author}
      layout={layout}
      resolver={bookRepository.resolveUrl}
      headers={bookRepository.authHeaders}
    />
  );
}
