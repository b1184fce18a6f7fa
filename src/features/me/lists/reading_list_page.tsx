/*
 * Lists the books being read or finished under headings by year, with tabs, search, filters and a
 * mode for deleting several records. ReadingListState holds all of that, and the page draws from
 * it, swapping the bar's contents when a selection begins. YearGroups flattens the state's groups
 * into one stepped list, whose cards either open a book or toggle it in the selection.
 */
import { Fragment } from 'react';
import { AppScope } from '../../../app/app_scope.ts';
import { IconButton, TextButton } from '../../../ui/controls/buttons.tsx';
import { CapsuleSelector } from '../../../ui/controls/capsule_selector.tsx';
import { SteppedList } from '../../../ui/lists/stepped_list.tsx';
import { EmptyState } from '../../../ui/pages/empty_state.tsx';
import { LoadingState } from '../../../ui/pages/loading_state.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useBackHandler, useViewContext } from '../../../ui/view_context.ts';
import { BookCard, ListHead, SearchToggle, tabLabel, TwoLineTitle } from './list_elements.tsx';
import styles from './lists.module.css';
import { visitBook } from './open_own_book.ts';
import { FilterButton } from './reading_filter.tsx';
import { ReadingListState } from './reading_list_state.ts';
import { effectiveTime, type ReadingRow } from './reading_rows.ts';

/**
 * Stems of the test ids: "all" gives all-reading-tab for the tab and all-reading-list for the
 * list.
 */
const tabKeys = { all: 'all-reading', reading: 'reading', finished: 'finished' } as const;

export function ReadingListPage({ showFinished }: { readonly showFinished: boolean }) {
  const context = useViewContext();
  const { tr } = context;
  // showFinished sets the tab to begin with; later changes go through state.show.
  const state = useOwned(() => new ReadingListState(AppScope.of(context), showFinished ? 'finished' : 'reading'));
  const { selection, data } = state;
  // Back first ends a selection. The flag is read before end(), which would otherwise have cleared
  // it, and tells whether this step was used up.
  useBackHandler(() => {
    const wasSelecting = selection.active;
    selection.end();
    return wasSelecting;
  });

  const labels = { all: tr('全部', 'All'), reading: tr('在读', 'Reading'), finished: tr('读完', 'Finished') };
  // The numbers come from rowsOf, so they leave out deleted records but ignore the search and the
  // filters.
  const tabs = (['all', 'reading', 'finished'] as const).map((value) => ({
    value,
    label: tabLabel(labels[value], state.rowsOf(value).length),
    key: `${tabKeys[value]}-tab`,
  }));
  const browsing = {
    title: tr('我的阅读', 'My reading'),
    actions: (
      <>
        <SearchToggle state={state} testId="reading-search-toggle" />
        <IconButton
          icon="check-circle"
          size={22}
          tooltip={tr('选择书籍', 'Select books')}
          testId="reading-select-toggle"
          onTap={() => state.startSelecting()}
        />
      </>
    ),
  };
  // Takes the place of browsing as a whole: search and back button go, leaving Cancel as the way
  // out in the bar.
  const selecting = {
    hideBack: true,
    titleBlock: (
      <TwoLineTitle
        title={tr('选择书籍', 'Select books')}
        subtitle={tr(`已选择 ${selection.count} 本书`, `Books selected: ${selection.count}`)}
        testIds={['reading-select-title', 'reading-select-count']}
      />
    ),
    actions: <TextButton label={tr('取消', 'Cancel')} testId="reading-select-cancel" onTap={() => selection.end()} />,
    bottomBar: (
      <button
        type="button"
        className={styles.delete}
        disabled={selection.count === 0}
        data-testid="reading-delete-btn"
        onClick={() => state.deleteSelected()}
      >
        {tr('删除', 'Delete')}
      </button>
    ),
  };

  return (
    <PageScaffold
      {...(selection.active ? selecting : browsing)}
      barBottom={
        <ListHead state={state} testId="reading-search-field" dimmed={selection.active}>
          <CapsuleSelector options={tabs} selected={state.view.tab} onChanged={(tab) => state.show({ tab })} />
        </ListHead>
      }
      padding="0 16px 24px"
      wide
    >
      {!data.value && data.loading ? <LoadingState /> : <YearGroups state={state} />}
    </PageScaffold>
  );
}

function YearGroups({ state }: { readonly state: ReadingListState }) {
  const context = useViewContext();
  const { tr } = context;
  const { tab } = state.view;
  const groups = state.groups(context);
  // Reached both by a tab without books and by a search or filter that leaves none.
  if (groups.length === 0) {
    const texts = {
      all: tr('暂无阅读记录', 'No reading history yet'),
      reading: tr('暂无在读的书', 'No books in progress'),
      finished: tr('暂无读完的书', 'No finished books yet'),
    };
    // The filter button normally sits in the first year's heading. With no heading left it must
    // stand here, or a filter without results could not be undone.
    return (
      <>
        {state.isFiltered && <FilterButton state={state} />}
        <EmptyState alone title={texts[tab]} />
      </>
    );
  }
  // One item per book, so that the list grows by books and not by whole years. Groups of 3 and 2
  // rows become 5 items, with headings before the items at 0 and 3. Each item carries its group,
  // whose first row is recognised by identity.
  const items = groups.flatMap(([year, rows]) => rows.map((row) => ({ year, rows, row })));
  return (
    <div data-testid={`${tabKeys[tab]}-list`}>
      <SteppedList key={tab} items={items}>
        {({ year, rows, row }, index) => (
          <Fragment key={row.id}>
            {row === rows[0] && (
              <div className={styles.year}>
                <h2 data-testid={`reading-year-header-${year}`}>{`${tr(`${year}年`, `${year}`)} (${rows.length})`}</h2>
                {index === 0 && <FilterButton state={state} />}
              </div>
            )}
            <ReadingCard state={state} row={row} />
          </Fragment>
        )}
      </SteppedList>
    </div>
  );
}

function ReadingCard({ state, row }: { readonly state: ReadingListState; readonly row: ReadingRow }) {
  const context = useViewContext();
  const { tr } = context;
  const { selection } = state;
  const { id, finished } = row;
  // getMonth counts from 0, so a time in March gives 2 + 1 = 3.
  const month = effectiveTime(row).getMonth() + 1;
  // The reload waits until the visit has ended, since reading may have changed the book's time or
  // finished it.
  const open = () => visitBook(context, id).then(state.reload);
  // An undefined "selected" means that no selection is going on, while false marks a book that
  // could still be picked. The same switch decides what a tap does.
  return (
    <BookCard
      book={row}
      heading={finished ? tr('读完', 'Finished') : tr('在读', 'Reading')}
      footnote={
        finished
          ? tr(`${month}月读完`, `Finished in month ${month}`)
          : tr(`${month}月开始阅读`, `Started in month ${month}`)
      }
      selected={selection.active ? selection.has(id) : undefined}
      testId={`reading-card-${id}`}
      onTap={selection.active ? () => selection.toggle(id) : open}
    />
  );
}
