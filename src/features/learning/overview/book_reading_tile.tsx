import { memo } from 'react';
import { ScopedCover } from '../../../app/scoped_cover.tsx';
import { englishCount } from '../../../common/format/english_count.ts';
import { formatReadingDuration } from '../../../common/format/format_reading_duration.ts';
import { importedBookAuthorForDisplay } from '../../../data/import/import_messages.ts';
import { isImportedBook } from '../../../data/records/book_key.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { AppCard } from '../../../ui/pages/app_card.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { languageLabel } from '../language_filter.tsx';
import styles from './book_reading_tile.module.css';
import type { ReadBook } from './learning_overview.ts';
import { levelLabel, ratedLevels } from './level_label.ts';

const examplePrefix = 'imp_demo_learning_';

export interface TileActions {
  readonly onDetails: (book: ReadBook) => void;
  readonly onOpen: (book: ReadBook) => void;
}

/** One book's time and progress. Its cover opens the book, the rest its details. */
export const BookReadingTile = memo(function BookReadingTile(props: TileActions & { readonly book: ReadBook }) {
  const { book, onDetails, onOpen } = props;
  const { bookKey, latest, meta, completions } = book;
  const context = useViewContext();
  const { tr, isEnglish: english } = context;
  const unknown = isImportedBook(bookKey) ? tr('导入的书', 'Imported book') : `${tr('书籍', 'Book')} ${bookKey}`;
  const title = latest.title || unknown;
  const time = formatReadingDuration(book.seconds, { english });
  const percent = meta?.progress === undefined ? undefined : Math.round(meta.progress * 100);
  const finished = completions.latest && slashedDate(completions.latest);
  return (
    <div className={styles.place}>
      <AppCard radius={12} onTap={() => onDetails(book)} testId={`learning-book-${bookKey}`}>
        <div className={styles.tile}>
          <div className={styles.cover} aria-hidden="true">
            <TileCover book={book} />
          </div>
          <div className={styles.texts}>
            <h3 lang={latest.title ? latest.language : undefined} dir="auto">
              {title}
            </h3>
            {meta?.author && <p className={styles.author}>{importedBookAuthorForDisplay(meta.author, english)}</p>}
            <p>
              {languageLabel(context, latest.language)}
              {ratedLevels.includes(latest.level) && ` · ${levelLabel(context, latest.level)}`}
            </p>
            <p className={styles.time}>
              {tr(`阅读 ${time}`, `Read ${time}`)}
              {percent !== undefined && tr(` · 进度 ${percent}%`, ` · ${percent}% complete`)}
            </p>
            {finished && (
              <p data-testid={`learning-book-completed-${bookKey}`}>
                {tr(
                  `已读完 ${completions.count} 次 · 最近完成 ${finished}`,
                  `Completed ${englishCount(completions.count, 'time')} · Last completed ${finished}`,
                )}
              </p>
            )}
          </div>
          <Icon name="chevron-right" size={18} />
        </div>
      </AppCard>
      {/* Over the card, not in it: screen readers find no button within a button. */}
      <button
        type="button"
        className={styles.open}
        aria-label={tr(`打开《${title}》`, `Open ${title}`)}
        onClick={() => onOpen(book)}
      />
    </div>
  );
});

function TileCover({ book: { bookKey, latest, meta } }: { readonly book: ReadBook }) {
  const context = useViewContext();
  const coverUrl = meta?.coverUrl ?? '';
  if (coverUrl === '' && bookKey.startsWith(examplePrefix)) {
    return (
      <span className={styles.example} data-testid={`learning-demo-cover-${bookKey}`}>
        <strong>{latest.language.toUpperCase()}</strong>
        {context.tr('示例', 'Example')}
      </span>
    );
  }
  return <ScopedCover coverUrl={coverUrl} title={latest.title} />;
}

function slashedDate(date: Date): string {
  return `${date.getFullYear()}/${date.getMonth() + 1}/${date.getDate()}`;
}
