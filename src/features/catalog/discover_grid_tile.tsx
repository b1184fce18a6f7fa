/*
 * Shows a book as a tile in a grid, with its status line in the language of the interface, and
 * opens the book's page on a tap.
 */
import { CoreScope } from '../../app/core_scope.ts';
import { openBookDetail } from '../../app/routes.tsx';
import type { BookSummary } from '../../data/catalog/book_summary.ts';
import { bookStatusLine } from '../../data/catalog/catalog_labels.ts';
import { BookGridTile } from '../../ui/books/book_grid_tile.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import { CatalogCover } from './catalog_cover.tsx';

export function DiscoverGridTile({ book }: { readonly book: BookSummary }) {
  const context = useViewContext();
  // Besides the finished cover element the tile gets the cover's address and the repository's
  // resolver, the same two that `CatalogCover` uses.
  return (
    <BookGridTile
      cover={<CatalogCover book={book} />}
      title={book.originalTitle}
      language={book.lang}
      status={bookStatusLine(book, { english: context.isEnglish })}
      coverUrl={book.coverUrl}
      resolver={CoreScope.of(context).bookRepository.resolveUrl}
      onTap={() => void openBookDetail(context, book.id)}
      testId={`book-tile-${book.id}`}
    />
  );
}
