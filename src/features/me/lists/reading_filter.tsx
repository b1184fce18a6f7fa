/*
 * Offers the year and rating filters of the reading list in a sheet behind a button. Both parts
 * work on the page's ReadingListState: a tap in the sheet goes straight to state.show, so there is
 * nothing to confirm. Just the choice between the two dimensions is kept in the sheet itself.
 */
import { useState } from 'react';
import { AppScope } from '../../../app/app_scope.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './reading_filter.module.css';
import type { ReadingListState } from './reading_list_state.ts';

export function FilterButton({ state }: { readonly state: ReadingListState }) {
  const context = useViewContext();
  const label = context.tr('筛选', 'Filter');
  const options = { label, handle: true, background: 'surface' } as const;
  return (
    <button
      type="button"
      className={styles.button}
      disabled={state.selection.active}
      data-active={state.isFiltered}
      data-testid="reading-filter-btn"
      onClick={() => showVunaPanelSheet(context, () => <FilterSheet state={state} />, options)}
    >
      <span>
        <Icon name="filter" size={10} strokeWidth={2.6} />
      </span>
      {label}
    </button>
  );
}

function FilterSheet({ state }: { readonly state: ReadingListState }) {
  const context = useViewContext();
  const { tr } = context;
  // Read through the notifier, so that the pressed marks follow each choice while the sheet stays
  // open.
  const { year, badge } = useNotifier(state).view;
  const hasRatings = AppScope.of(context).edition !== 'reader';
  // Opens on the dates if there are no ratings or if a year alone is set. With 2025 and no badge
  // it starts on the dates, with both set on the ratings.
  const [byDate, setByDate] = useState(!hasRatings || (year !== undefined && badge === undefined));

  const choice = (key: string, label: string, isChosen: boolean, choose: () => void) => (
    <button key={key} type="button" aria-pressed={isChosen} data-testid={`reading-filter-${key}`} onClick={choose}>
      {label}
    </button>
  );
  // An undefined value is the "all" choice: its key becomes year-all, and showing it clears the
  // year while a chosen badge remains.
  const yearChoice = (value: number | undefined, label: string) =>
    choice(`year-${value ?? 'all'}`, label, value === year, () => state.show({ year: value }));
  // The value is compared with a row's badge and stays Chinese in either language; the label alone
  // is translated.
  const badgeChoice = (key: string, value: string | undefined, label: string) =>
    choice(`badge-${key}`, label, value === badge, () => state.show({ badge: value }));
  const all = tr('全部', 'All');

  return (
    <div className={styles.sheet}>
      <h2 data-testid="reading-filter-sheet-title">{tr('筛选', 'Filter')}</h2>
      <div className={styles.dimensions}>
        {hasRatings && choice('tab-badge', tr('推荐值', 'Reader rating'), !byDate, () => setByDate(false))}
        {choice('tab-time', tr('时间', 'Date'), byDate, () => setByDate(true))}
      </div>
      <div className={styles.options}>
        {byDate
          ? [yearChoice(undefined, all), ...state.years.map((value) => yearChoice(value, tr(`${value}年`, `${value}`)))]
          : [
              badgeChoice('all', undefined, all),
              badgeChoice('masterpiece', '神作', tr('神作', 'Masterpiece')),
              badgeChoice('rave', '好评如潮', tr('好评如潮', 'Overwhelmingly positive')),
            ]}
      </div>
    </div>
  );
}
