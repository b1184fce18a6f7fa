/*
 * Lays out a book's page for the catalogue and for imported books alike. The width of the content
 * decides between one column and two, and with it where the buttons go. Without a cover block the
 * children stand alone, which serves loading and errors. The cover block and the label for reading
 * on are kept here because both kinds of page use them.
 */
import { type ReactNode, useRef } from 'react';
import type { LanguageContext } from '../../../common/app_language.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import { entrance } from '../../../ui/entrance.ts';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useWidth } from '../../../ui/use_width.ts';
import { CatalogCover } from '../catalog_cover.tsx';
import styles from './detail_layout.module.css';

/**
 * Pixels of the content's width; exactly 840 is already wide.
 */
const wideFrom = 840;

export interface DetailLayoutProps {
  /** Absent while there is no book to show. */
  readonly coverBlock?: ReactNode;
  /**
   * Goes with `coverBlock`: a wide page puts the buttons beneath the cover and has no other place
   * for them.
   */
  readonly buttons?: ReactNode;
  readonly barActions?: ReactNode;
  readonly children: ReactNode;
}

/** The frame of a book's page: one column over its buttons, or two with the buttons under the cover. */
export function DetailLayout({ coverBlock, buttons, barActions, children }: DetailLayoutProps) {
  // Sits on a wrapper that is rendered in both layouts, so the measured element stays the same
  // when the columns appear or go.
  const content = useRef<HTMLDivElement>(null);
  const wide = useWidth(content) >= wideFrom;
  return (
    <PageScaffold
      titleBlock={<span />}
      actions={barActions}
      bottomBar={buttons && !wide && <div className={styles.bar}>{buttons}</div>}
      testId="nav-book-detail"
    >
      <div ref={content}>
        {coverBlock ? (
          <div className={styles.columns} data-wide={wide} data-testid={wide ? 'detail-wide-columns' : undefined}>
            <div className={styles.lead}>
              {coverBlock}
              {wide && <div className={styles.stack}>{buttons}</div>}
            </div>
            <div className={styles.sections}>{children}</div>
          </div>
        ) : (
          children
        )}
      </div>
    </PageScaffold>
  );
}

export interface CoverBlockProps {
  readonly book: BookSummary | LibraryBook;
  readonly authorLine: string;
  /**
   * Undefined leaves the author's line as plain text, as for a book without an author id.
   */
  readonly onAuthor?: (() => void) | undefined;
}

export function CoverBlock({ book, authorLine, onAuthor }: CoverBlockProps) {
  // The plain title gets a line of its own only when it differs from the heading, so the same
  // words don't stand there twice.
  const { title, displayTitle } = book;
  return (
    <div className={styles.block}>
      <div className={styles.cover} aria-hidden="true">
        <CatalogCover book={book} layout="fixedWidth" />
      </div>
      <h1 {...entrance}>{displayTitle}</h1>
      {title !== '' && title !== displayTitle && <p>{title}</p>}
      {authorLine !== '' &&
        (onAuthor ? (
          <button type="button" data-testid="detail-author" onClick={onAuthor}>
            {authorLine} ›
          </button>
        ) : (
          <p>{authorLine}</p>
        ))}
    </div>
  );
}

/** None before the first page is turned. */
export function continueLabel({ tr }: LanguageContext, progress: number): string | undefined {
  // Rounded for show, while the test below uses the raw value: 0.004 gives a label with 0%, and 0
  // gives none.
  const percent = Math.round(progress * 100);
  return progress > 0 ? tr(`继续阅读 ${percent}%`, `Continue reading · ${percent}%`) : undefined;
}
