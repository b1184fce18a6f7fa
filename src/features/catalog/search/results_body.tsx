/*
 * Shows what a search has found, under tabs for everything, books or authors. ResultsBody takes
 * the tab, the query and the shelf matches from the search state, and the books, authors and
 * fallback books from the results. The first page of books decides whether there is anything to
 * show: while it loads or after it fails, nothing else appears. Further pages are fetched by
 * FurtherPage as the reader nears the end of the rows.
 */
import { apiErrorMessage } from '../../../app/api_error_message.ts';
import { openBrowse } from '../../../app/routes.tsx';
import type { LanguageContext } from '../../../common/app_language.ts';
import { ApiException } from '../../../data/api/api_exception.ts';
import type { BookSummary } from '../../../data/catalog/book_summary.ts';
import { useNearEnd } from '../../../ui/lists/use_near_end.ts';
import { WindowedRows } from '../../../ui/lists/windowed_rows.tsx';
import { ErrorState } from '../../../ui/pages/error_state.tsx';
import { LoadingRow } from '../../../ui/pages/loading_row.tsx';
import { LoadingState } from '../../../ui/pages/loading_state.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { DiscoverBookRow } from '../discover_book_row.tsx';
import styles from './results_body.module.css';
import type { SearchResults } from './search_results.ts';
import { SearchAuthorRow, SearchShelfSuggestRow } from './search_rows.tsx';
import type { ResultTab, SearchState } from './search_state.ts';

/** How many of the shelf's books, and of the authors, stand above the books. */
const firstFew = 3;

export interface SearchResultTabsProps {
  readonly current: ResultTab;
  readonly onSelect: (tab: ResultTab) => void;
}

/**
 * Holds no choice of its own: the pressed tab is the one given as current, and a click only
 * reports the id.
 */
export function SearchResultTabs({ current, onSelect }: SearchResultTabsProps) {
  const { tr } = useViewContext();
  const tab = (id: ResultTab, label: string) => (
    <button type="button" aria-pressed={id === current} data-testid={`search-tab-${id}`} onClick={() => onSelect(id)}>
      {label}
    </button>
  );
  return (
    <div className={styles.tabs}>
      {tab('all', tr('全部', 'All'))}
      {tab('books', tr('书籍', 'Books'))}
      {tab('authors', tr('作者', 'Author'))}
    </div>
  );
}

export function ResultsBody({ state, results }: { readonly state: SearchState; readonly results: SearchResults }) {
  const context = useViewContext();
  const { tr } = context;
  const { tab, query, shelfMatches } = state;
  const { books, fallback } = results;
  // These two exits come before the rest, so shelf matches and authors that are already known also
  // wait for the books, and give way to their error. Retry runs the search again.
  if (books.loadingFirst) return <LoadingState />;
  if (books.error !== undefined)
    return (
      <ErrorState alone message={errorText(context, books.error)} onRetry={state.search} retryTestId="error-retry" />
    );

  // The shelf shows on the "all" tab only. Of 5 matches 3 stand there at first, and as 3 is less
  // than 5 the heading offers more; once expanded all 5 are shown and the offer goes.
  const shelf = tab !== 'all' ? [] : state.shelfExpanded ? shelfMatches : shelfMatches.slice(0, firstFew);
  // A slice that ends at undefined runs to the end, so the authors tab gets all the loaded authors
  // and the "all" tab the first three.
  const authors = tab === 'books' ? [] : results.authors.slice(0, tab === 'all' ? firstFew : undefined);
  // Shared by the found books and the fallback ones, so both open in the same way and carry the
  // same kind of test id.
  const bookRow = (book: BookSummary) => (
    <DiscoverBookRow key={book.id} book={book} onTap={state.openCatalogBook} testId={`search-result-book-${book.id}`} />
  );
  // The note about no books goes by the books alone: on the "all" tab it can stand below shelf
  // matches or authors that were found. The heading over the fallback books waits until there is
  // at least one.
  return (
    <>
      {shelf.length > 0 && (
        <SearchSectionLabel
          label={tr('书架中', 'On your bookshelf')}
          onMore={shelf.length < shelfMatches.length ? state.expandShelf : undefined}
        />
      )}
      {shelf.map((book) => (
        <SearchShelfSuggestRow key={book.id} book={book} query={query} onOpen={state.openShelfBook} />
      ))}
      {authors.length > 0 && <SearchSectionLabel label={tr('作者', 'Author')} />}
      {authors.map((author) => (
        <SearchAuthorRow
          key={author.id}
          author={author}
          onTap={() => void openBrowse(context, { title: author.name, author: author.id })}
        />
      ))}
      {tab !== 'authors' && books.items.length > 0 && (
        <>
          {tab === 'all' && <SearchSectionLabel label={tr('书籍', 'Books')} />}
          <WindowedRows items={books.items}>{bookRow}</WindowedRows>
          <FurtherPage results={results} />
        </>
      )}
      {tab !== 'authors' && books.items.length === 0 && (
        <>
          <div className={styles.nothing} role="status">
            <p>{tr('没有找到相关的书', 'No matching books')}</p>
            <p>{tr('试试搜索作者的中文名或原文名', "Try an author's original or translated name.")}</p>
          </div>
          {Boolean(fallback.value?.length) && <h2 className={styles.instead}>{tr('热读榜', 'Most-read books')}</h2>}
          {fallback.value?.map(bookRow)}
        </>
      )}
    </>
  );
}

/**
 * Stands behind the last book. A failed page puts an error with a retry in place of the marker, so
 * the next attempt is the reader's tap and not more scrolling. When no pages are left, nothing is
 * drawn.
 */
function FurtherPage({ results: { books } }: { readonly results: SearchResults }) {
  const context = useViewContext();
  const loadNext = () => void books.loadNext();
  // The marker must be in the page for its nearness to be noticed, so it is drawn while more pages
  // remain, even when none is loading; the row is then idle.
  const end = useNearEnd(loadNext, books.items, 240);
  if (books.nextFailed) return <ErrorState message={errorText(context, books.failure)} onRetry={loadNext} />;
  return (
    books.hasMore && (
      <div ref={end} data-testid="search-further">
        <LoadingRow idle={!books.loadingNext} />
      </div>
    )
  );
}

/**
 * The button exists only when onMore is given, which is how the shelf's heading loses it after
 * expanding and the other headings never have it.
 */
function SearchSectionLabel({ label, onMore }: { readonly label: string; readonly onMore?: (() => void) | undefined }) {
  const { tr } = useViewContext();
  return (
    <div className={styles.label}>
      <h2>{label}</h2>
      {onMore && (
        <button type="button" onClick={onMore}>
          {tr('更多', 'More')}
        </button>
      )}
    </div>
  );
}

/** None for a failure that isn't the service's own word. */
function errorText(context: LanguageContext, error: unknown): string | undefined {
  return error instanceof ApiException ? apiErrorMessage(context, error, 'Could not search. Try again.') : undefined;
}
