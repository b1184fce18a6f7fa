/*
 * Renders the sections of a catalogue book's page: figures, tags, introduction and rows of related
 * books. They take their data as props and get language and navigation from the view context. The
 * one piece of state is whether the introduction is unfolded. Missing data is handled here, by a
 * dash, another caption or no output at all.
 */
import { type ReactNode, useState } from 'react';
import { openBookDetail, openBrowse } from '../../../app/routes.tsx';
import { formatPercent } from '../../../common/format/format_number.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import { catalogCategoryName, wordCountLabel } from '../../../data/catalog/catalog_labels.ts';
import { LaurelBadge } from '../../../ui/books/laurel_badge.tsx';
import { AppCard } from '../../../ui/pages/app_card.tsx';
import { SectionHeader } from '../../../ui/pages/section_header.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { CatalogCover } from '../catalog_cover.tsx';
import { formatLanguage, formatLevelLine, formatReadingHours } from './book_format.ts';
import styles from './book_sections.module.css';

/**
 * Counted in UTF-16 units: a text of 80 gets no toggle line, one of 81 does.
 */
const longestPlainIntro = 80;

export function BookStats({ book }: { readonly book: BookSummary }) {
  const { tr, isEnglish } = useViewContext();
  // A rate of 0 is still a rating; only undefined means there are too few.
  const isRated = book.recommendRate !== undefined;
  // A badge without a rate beside it would contradict the text about too few ratings, so it is
  // dropped then.
  const badge = isRated ? book.ratingBadge.trim() : '';
  const words = wordCountLabel(book.wordCount, { english: isEnglish });
  // The third cell leads with the word count and has the time as its caption. Without a word count
  // the time moves up and the caption names the length; with neither, a dash stands there.
  const time = formatReadingHours(book.readingMinutes, isEnglish);
  const cell = (value: string, caption: ReactNode) => (
    <div>
      <strong>{value}</strong>
      <span className={styles.caption}>{caption}</span>
    </div>
  );
  return (
    <div className={styles.stats} data-testid="detail-stats">
      {cell(
        isRated ? formatPercent(book.recommendRate) : tr('评价不足', 'Too few ratings'),
        badge ? <LaurelBadge text={badge} /> : tr('推荐值', 'Recommendation rate'),
      )}
      {cell(formatLevelLine(book, isEnglish), tr('难度', 'Level'))}
      {cell(words || time || '—', (words && time) || tr('篇幅', 'Length'))}
    </div>
  );
}

export function BookTags({ book }: { readonly book: BookSummary }) {
  const context = useViewContext();
  // The parent goes first and blanks are dropped, so `names[0]` is the parent's name, or the
  // category's own where there is no parent. It becomes the title of the browse page,
  // untranslated, while the tag shows translated names.
  const names = [book.categoryParentName, book.categoryName].filter(Boolean);
  const category = names.map((name) => catalogCategoryName(context, name)).join(' · ');
  // The category can be tapped only if it has an id, as browsing filters by that and not by name.
  return (
    <div className={styles.tags}>
      {category !== '' &&
        (book.categoryId === '' ? (
          <span>{category}</span>
        ) : (
          <button
            type="button"
            data-testid="detail-category"
            onClick={() => openBrowse(context, { title: names[0]!, category: book.categoryId })}
          >
            {category}
          </button>
        ))}
      <span>{formatLanguage(book.lang, context.isEnglish)}</span>
      {book.firstPublished !== undefined && <span>{book.firstPublished}</span>}
    </div>
  );
}

export function BookIntro({ text }: { readonly text: string }) {
  const { tr } = useViewContext();
  // Tapping anywhere on the card flips this, whether or not the toggle line is shown. The text
  // itself is always rendered in full; the style sheet gets `data-expanded` to tell the two states
  // apart.
  const [expanded, setExpanded] = useState(false);
  return (
    <AppCard radius={12} testId="detail-intro" onTap={() => setExpanded(!expanded)}>
      <p className={styles.intro} data-expanded={expanded}>
        {text}
      </p>
      {text.length > longestPlainIntro && (
        <p className={styles.toggle}>{expanded ? tr('收起', 'Show less') : tr('展开', 'Show more')}</p>
      )}
    </AppCard>
  );
}

export function RelatedBooks({ title, books }: { readonly title: string; readonly books: readonly BookSummary[] }) {
  const context = useViewContext();
  // Drops the header along with the row, so callers may pass an empty list without checking.
  if (books.length === 0) return null;
  return (
    <section>
      <SectionHeader title={title} />
      <div className={styles.related}>
        {books.map((book) => (
          <button key={book.id} type="button" onClick={() => openBookDetail(context, book.id)}>
            <div className={styles.relatedCover} aria-hidden="true">
              <CatalogCover book={book} layout="fixedHeight" />
            </div>
            <span className={styles.relatedTitle}>{book.displayTitle}</span>
          </button>
        ))}
      </div>
    </section>
  );
}
