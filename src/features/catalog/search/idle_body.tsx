/*
 * Fills the search page before anything is searched for: the reader's past searches, trending
 * keywords and a board of trending books. The history comes from a notifier of its own, the
 * trending parts from the search state's hot loader, so each can appear without the other. Tapping
 * a chip submits its text as a search, and tapping a book opens it. Two buttons on the board lead
 * on to the rankings.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import { openBrowse } from '../../../app/routes.tsx';
import { ScopedCover } from '../../../app/scoped_cover.tsx';
import { englishCount } from '../../../common/format/english_count.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import type { SearchRankedBook } from '../../../data/catalog/catalog_models.ts';
import { RatingLine } from '../../../ui/books/rating_line.tsx';
import { GrayActionButton, IconButton } from '../../../ui/controls/buttons.tsx';
import { Tappable } from '../../../ui/controls/tappable.tsx';
import { AppCard } from '../../../ui/pages/app_card.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { Rank } from '../ranking_card.tsx';
import styles from './idle_body.module.css';
import type { SearchState } from './search_state.ts';

/** Under the empty field: what this reader has searched for, and what others do. */
export function IdleBody({ state }: { readonly state: SearchState }) {
  const context = useViewContext();
  const { tr } = context;
  // The notifier makes the section follow the history, and vanish with its heading once that has
  // been cleared.
  const history = useNotifier(CoreScope.of(context).searchHistory).items;
  // Until the reply has come, or if it fails with no value, both lists are empty and their
  // sections are left out without any sign of loading.
  const { keywords = [], books = [] } = state.hot.value ?? {};
  // At most 8 keywords and 10 books are shown, while the history isn't cut here. The state's
  // methods are passed on bare, so they must work without being called on the state.
  return (
    <div className={styles.idle}>
      {history.length > 0 && (
        <section>
          <div className={styles.heading}>
            <h2>{tr('搜索历史', 'Search history')}</h2>
            <IconButton
              icon="trash"
              size={20}
              tooltip={tr('清空搜索历史', 'Clear search history')}
              testId="search-history-clear"
              onTap={state.confirmClearHistory}
            />
          </div>
          <SearchChipWrap items={history} keyPrefix="search-history-" onSelected={state.submit} />
        </section>
      )}
      {keywords.length > 0 && (
        <section>
          <div className={styles.heading}>
            <h2>{tr('大家都在搜', 'Trending searches')}</h2>
          </div>
          <SearchChipWrap items={keywords.slice(0, 8)} keyPrefix="search-kw-" onSelected={state.submit} />
        </section>
      )}
      {books.length > 0 && <SearchHotBoard books={books.slice(0, 10)} onOpen={state.openCatalogBook} />}
    </div>
  );
}

/**
 * keyPrefix keeps the test ids of the two groups of chips apart: the position is added to it, so
 * the first trending keyword becomes "search-kw-0".
 */
interface SearchChipWrapProps {
  readonly items: readonly string[];
  readonly keyPrefix: string;
  readonly onSelected: (text: string) => void;
}

/**
 * Keys are positions rather than texts, so a text that occurs twice causes no clash.
 */
function SearchChipWrap({ items, keyPrefix, onSelected }: SearchChipWrapProps) {
  return (
    <div className={styles.chips}>
      {items.map((text, i) => (
        <button key={i} type="button" data-testid={`${keyPrefix}${i}`} onClick={() => onSelected(text)}>
          {text}
        </button>
      ))}
    </div>
  );
}

interface SearchHotBoardProps {
  readonly books: readonly SearchRankedBook[];
  readonly onOpen: (book: BookSummary) => void;
}

/**
 * The upper button opens the rankings with no key, which leaves the choice of ranking to that
 * page; the lower one asks for "hot". Neither passes a language.
 */
function SearchHotBoard({ books, onOpen }: SearchHotBoardProps) {
  const context = useViewContext();
  const { tr } = context;
  return (
    <AppCard radius={12} padding="14px 16px 16px">
      <div className={styles.board}>
        <div className={styles.boardHead}>
          <h2>{tr('热搜榜', 'Trending searches')}</h2>
          <button
            type="button"
            data-testid="search-more-rankings"
            onClick={() => void openBrowse(context, { title: '榜单' })}
          >
            <span>{tr('更多榜单 ›', 'More rankings ›')}</span>
          </button>
        </div>
        <div>
          {books.map((ranked, i) => (
            <SearchRankedRow key={i} ranked={ranked} onTap={() => onOpen(ranked.book)} />
          ))}
        </div>
        <GrayActionButton
          label={tr('查看完整榜单', 'View rankings')}
          chevron
          testId="search-hot-full"
          onTap={() => void openBrowse(context, { title: '热读榜', rankingKey: 'hot' })}
        />
      </div>
    </AppCard>
  );
}

/**
 * The test id carries the rank from the reply, not the row's position, so it follows the service's
 * numbering. The cover is hidden from screen readers, as the title stands beside it as text.
 */
function SearchRankedRow({ ranked, onTap }: { readonly ranked: SearchRankedBook; readonly onTap: () => void }) {
  const { rank, book, metric } = ranked;
  const { tr, isEnglish } = useViewContext();
  // A count of 0 gives an empty string, so that no row says it has 0 readers.
  const readers =
    book.readerCount > 0 ? tr(`${book.readerCount} 人在读`, englishCount(book.readerCount, 'reader')) : '';
  // The metric is a ready-made text from the service, used only outside English. With 12 readers
  // and a metric, an English page shows the count and the others the metric; without a metric both
  // show the count. If nothing is left, the line is omitted.
  const readerLine = (!isEnglish && metric) || readers;
  return (
    <Tappable className={styles.ranked} testId={`search-hot-${rank}`} onTap={onTap}>
      <Rank rank={rank} />
      <div className={styles.cover} aria-hidden="true">
        <ScopedCover title={book.originalTitle} coverUrl={book.coverUrl} />
      </div>
      <div className={styles.texts}>
        <h3>{book.displayTitle}</h3>
        {readerLine !== '' && <p>{readerLine}</p>}
        <RatingLine rate={book.recommendRate} badge={book.ratingBadge} text={tr('评价不足', 'Too few ratings')} />
      </div>
    </Tappable>
  );
}
