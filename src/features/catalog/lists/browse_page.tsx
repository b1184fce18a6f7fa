/*
 * Shows a list of books under its filter bar, for whatever the query asks. One BrowseState, made
 * from the query, is shared by the bar, which changes the filters, and the body, which draws the
 * resulting list. The body has three main looks: not loaded yet, loaded without a match, and rows
 * of books.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import type { LanguageContext } from '../../../common/app_language.ts';
import { browseMode, type BrowseQuery } from '../../../data/catalog/browse_query.ts';
import { catalogHeading } from '../../../data/catalog/catalog_labels.ts';
import { useFreshScroller } from '../../../ui/lists/use_fresh_scroller.ts';
import { WindowedRows } from '../../../ui/lists/windowed_rows.tsx';
import { EmptyState } from '../../../ui/pages/empty_state.tsx';
import { LoadingRow } from '../../../ui/pages/loading_row.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { DiscoverBookRow } from '../discover_book_row.tsx';
import { NothingYet } from '../nothing_yet.tsx';
import { BrowseFilterBar } from './browse_filter_bar.tsx';
import { BrowseState } from './browse_state.ts';
import { ListEnd } from './list_end.tsx';

export function BrowsePage({ query }: { readonly query: BrowseQuery }) {
  const context = useViewContext();
  const { tr } = context;
  const state = useOwned(() => new BrowseState(CoreScope.of(context).catalogRepository, query));
  const { list } = state;
  const scroller = useFreshScroller(list.loaded);
  // Retrying is a change without any filter, which asks again with the present ones. An empty
  // result is told apart from a list that hasn't loaded, because it calls for other filters and
  // not for a retry. While there is more to load, a last row stands below the books, idle until
  // the next page is on its way.
  return (
    <PageScaffold
      title={titleOf(context, query)}
      barBottom={<BrowseFilterBar state={state} />}
      scroller={scroller}
      wide
      testId="nav-browse"
    >
      {!list.loaded && <NothingYet loading={list.loadingFirst} onRetry={() => state.change({})} />}
      {list.loaded && list.items.length === 0 && (
        <EmptyState
          alone
          title={tr('没有符合条件的书', 'No books match these filters')}
          actionLabel={tr('清除筛选', 'Clear filters')}
          onAction={() => void state.clearFilters()}
        />
      )}
      {list.items.length > 0 && (
        <div data-testid="browse-list">
          <WindowedRows items={list.items}>{(book) => <DiscoverBookRow key={book.id} book={book} />}</WindowedRows>
        </div>
      )}
      <ListEnd list={list} />
      {list.hasMore && <LoadingRow idle={!list.loadingNext} />}
    </PageScaffold>
  );
}

/**
 * A title in the query wins over the mode.
 */
function titleOf(context: LanguageContext, query: BrowseQuery): string {
  const mode = browseMode(query);
  // An author's name is shown as it is; other titles pass through catalogHeading for the reader's
  // language.
  if (query.title !== '') return mode === 'author' ? query.title : catalogHeading(context, query.title);
  if (mode === 'level') return context.tr('分级阅读', 'Browse by level');
  // Category and author lists without a title both end up as "Books".
  return mode === 'newBooks' ? context.tr('新书上架', 'New books') : context.tr('书目', 'Books');
}
