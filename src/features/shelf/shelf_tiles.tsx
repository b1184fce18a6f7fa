import { memo } from 'react';
import { CoreScope } from '../../app/core_scope.ts';
import { DrawingFailures } from '../../app/drawing_failures.tsx';
import { englishCount } from '../../common/format/english_count.ts';
import { importedBookAuthorForDisplay } from '../../data/import/import_messages.ts';
import type { LibraryBook } from '../../data/library/library_book.ts';
import { shelfStatus } from '../../data/library/shelf_texts.ts';
import { BookCover, type BookCoverProps } from '../../ui/books/book_cover.tsx';
import { BookGridTile } from '../../ui/books/book_grid_tile.tsx';
import { Spinner } from '../../ui/controls/buttons.tsx';
import { useSelected } from '../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../ui/view_context.ts';
import { needsDownload } from './shelf_downloads.ts';
import type { ShelfScreen } from './shelf_screen.ts';
import type { ShelfGroupCell } from './shelf_sections.ts';
import styles from './shelf_tiles.module.css';

function shelfCoverFor(context: ViewContext, book: LibraryBook): BookCoverProps {
  const { resolveUrl, authHeaders } = CoreScope.of(context).bookRepository;
  return {
    coverUrl: book.coverUrl,
    resolver: resolveUrl,
    headers: authHeaders,
    title: book.originalTitle,
    author: book.imported ? importedBookAuthorForDisplay(book.author, context.isEnglish) : book.author,
    cloud: needsDownload(book),
    finished: book.finishedAt !== undefined,
    pinned: book.pinnedAt !== undefined,
  };
}

interface ShelfBookTileProps {
  readonly screen: ShelfScreen;
  readonly book: LibraryBook;
  readonly selecting: boolean;
}

/** One book that can't be drawn must not take the shelf away: it stays there to be selected and removed. */
export const ShelfBookTile = memo(function ShelfBookTile(props: ShelfBookTileProps) {
  return (
    <DrawingFailures instead={<BookTile {...props} bare />}>
      <BookTile {...props} />
    </DrawingFailures>
  );
});

const bareCover: BookCoverProps = { coverUrl: '', title: '', author: '' };

interface BookTileProps extends ShelfBookTileProps {
  /** With the book's title alone. */
  readonly bare?: boolean;
}

/** Follows its own mark and download, so that a tap draws one tile and not a thousand. */
function BookTile({ screen, book, selecting, bare = false }: BookTileProps) {
  const context = useViewContext();
  const { contents, downloads } = screen;
  const selected = useSelected(contents.selection, () => contents.selection.has(book.id));
  const progress = useSelected(downloads, () => downloads.progressOf(book.bookId));
  const cover = bare ? bareCover : shelfCoverFor(context, book);
  return (
    <BookGridTile
      cover={
        <div className={styles.book}>
          <BookCover {...cover} selecting={selecting} selected={selected} />
          {progress !== undefined && progress < 1 && <DownloadProgress fraction={progress} />}
        </div>
      }
      coverUrl={cover.coverUrl}
      resolver={cover.resolver}
      title={book.originalTitle}
      language={book.lang}
      status={bare ? undefined : shelfStatus(context, book)}
      selected={selecting ? selected : undefined}
      onTap={() => void screen.onBookTap(book)}
      onLongPress={() => screen.onBookLongPress(book)}
      testId={`shelf-tile-${book.id}`}
    />
  );
}

function DownloadProgress({ fraction }: { readonly fraction: number }) {
  return (
    <div className={styles.download} data-testid="shelf-download-progress">
      {fraction > 0 ? (
        <svg width={28} height={28} viewBox="0 0 28 28" className={styles.ring}>
          <circle cx={14} cy={14} r={12} opacity={0.3} />
          <circle cx={14} cy={14} r={12} pathLength={1} strokeDasharray={`${fraction} 1`} />
        </svg>
      ) : (
        <Spinner size={28} />
      )}
    </div>
  );
}

export function ShelfGroupTile({ cell, onTap }: { readonly cell: ShelfGroupCell; readonly onTap?: () => void }) {
  const context = useViewContext();
  const { group, books } = cell;
  return (
    <BookGridTile
      cover={
        <div className={styles.group}>
          {books.slice(0, 4).map((book) => (
            <div key={book.id}>
              <div className={styles.mini}>
                <DrawingFailures instead={<BookCover {...bareCover} />}>
                  <MiniCover book={book} />
                </DrawingFailures>
              </div>
            </div>
          ))}
        </div>
      }
      title={group.name}
      titleLines={1}
      status={context.tr(`${books.length} 本`, englishCount(books.length, 'book'))}
      onTap={onTap}
      testId={`shelf-group-tile-${group.id}`}
    />
  );
}

function MiniCover({ book }: { readonly book: LibraryBook }) {
  return <BookCover {...shelfCoverFor(useViewContext(), book)} />;
}
