import { useState } from 'react';
import { AppScope } from '../../app/app_scope.ts';
import { openReader } from '../../app/routes.tsx';
import { StorageNotice } from '../../app/storage_notice.tsx';
import { importedBookAuthorForDisplay } from '../../data/import/import_messages.ts';
import type { LibraryBook } from '../../data/library/library_book.ts';
import { pickFile } from '../../platform/file_picker.ts';
import { BookCover } from '../../ui/books/book_cover.tsx';
import { BookGridTile } from '../../ui/books/book_grid_tile.tsx';
import { BookMasonryGrid } from '../../ui/books/book_masonry_grid.tsx';
import { TextButton } from '../../ui/controls/buttons.tsx';
import { EmptyState } from '../../ui/pages/empty_state.tsx';
import { PageScaffold } from '../../ui/pages/page_scaffold.tsx';
import { useNotifier } from '../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../ui/view_context.ts';
import { importBook } from './import_book.ts';
import { removeBook } from './remove_book.ts';
import styles from './shelf_page.module.css';

/** The library's books: a tap opens one, a long press offers to delete it. */
export function ShelfPage() {
  const context = useViewContext();
  const { tr } = context;
  const library = useNotifier(AppScope.of(context).library);
  const [importing, setImporting] = useState(false);
  const { books } = library;

  const pickAndImport = async () => {
    const chosen = await pickFile();
    // Only now: older browsers don't tell when nothing was chosen.
    if (!chosen) return;
    setImporting(true);
    await importBook(context, library, chosen);
    setImporting(false);
  };

  return (
    <PageScaffold padding="16px">
      <StorageNotice />
      <header className={styles.header}>
        <h1>{tr('阅读', 'Read')}</h1>
        <TextButton label={tr('导入', 'Import')} busy={importing} onTap={pickAndImport} testId="shelf-add" />
      </header>
      {library.isRestored && books.length === 0 && (
        <div className={styles.empty}>
          <EmptyState
            title={tr('读原著，也读懂原著', 'Read originals with confidence')}
            message={tr('从一本适合你的书开始', 'Start with a book that suits you')}
          />
        </div>
      )}
      <BookMasonryGrid>
        {books.map((book) => (
          <BookGridTile
            key={book.id}
            cover={
              <BookCover
                coverUrl={book.coverUrl}
                title={book.originalTitle}
                author={importedBookAuthorForDisplay(book.author, context.isEnglish)}
                finished={book.finishedAt !== undefined}
              />
            }
            coverUrl={book.coverUrl}
            title={book.originalTitle}
            status={statusOf(context, book)}
            onTap={book.downloaded ? () => openReader(context, book.toShelfBook()) : undefined}
            onLongPress={() => removeBook(context, library, book)}
            testId={`shelf-tile-${book.id}`}
          />
        ))}
      </BookMasonryGrid>
    </PageScaffold>
  );
}

function statusOf({ isEnglish }: ViewContext, book: LibraryBook): string {
  if (!isEnglish) return book.statusLabel;
  if (book.finishedAt) return 'Finished';
  return book.fraction <= 0 && book.cfi === '' ? 'Unread' : `${Math.round(book.fraction * 100)}% read`;
}
