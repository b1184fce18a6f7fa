/*
 * Turns a book summary into a list row with cover, titles, rating line and reader count, and puts
 * the editors' note under it if there is one. A tap goes to the caller's `onTap` where given, and
 * otherwise opens the book's page.
 */
import { memo } from 'react';
import { openBookDetail } from '../../app/routes.tsx';
import type { BookSummary } from '../../data/catalog/book_summary.ts';
import { bookStatusLine } from '../../data/catalog/catalog_labels.ts';
import { BookListRow } from '../../ui/books/book_list_row.tsx';
import { RatingLine } from '../../ui/books/rating_line.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './catalog.module.css';
import { CatalogCover } from './catalog_cover.tsx';

/**
 * `memo` compares these props by identity. A list that builds a new `book` object or a new `onTap`
 * function on each render makes its rows draw again.
 */
export interface DiscoverBookRowProps {
  readonly book: BookSummary;
  /** What the editors say of it. */
  readonly note?: string;
  /** In place of opening the book's page. */
  readonly onTap?: (book: BookSummary) => void;
  /**
   * Left out, the id is made from the book's: `book-row-` and then `book.id`.
   */
  readonly testId?: string;
}

/** A catalogue book in a list. A further page doesn't draw the rows before it again. */
export const DiscoverBookRow = memo(function DiscoverBookRow({ book, note, onTap, testId }: DiscoverBookRowProps) {
  const context = useViewContext();
  // The status text follows the language of the interface, not that of the book.
  const status = bookStatusLine(book, { english: context.isEnglish });
  return (
    <div>
      <BookListRow
        cover={<CatalogCover book={book} />}
        title={book.originalTitle}
        language={book.lang}
        subtitle={book.translatedTitleZh}
        author={book.author}
        status={<RatingLine rate={book.recommendRate} badge={book.ratingBadge} text={status} />}
        readerCount={book.readerCount}
        onTap={() => (onTap ? onTap(book) : void openBookDetail(context, book.id))}
        testId={testId ?? `book-row-${book.id}`}
      />
      {note && <p className={styles.note}>{note}</p>}
    </div>
  );
});
