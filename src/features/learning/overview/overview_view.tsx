import { useMemo, useRef } from 'react';
import { ReadingCombinedChart } from '../../../ui/charts/reading_combined_chart.tsx';
import { LearningFilterButton } from '../../../ui/controls/learning_filter_button.tsx';
import { SteppedList } from '../../../ui/lists/stepped_list.tsx';
import { AppCard } from '../../../ui/pages/app_card.tsx';
import { ErrorState } from '../../../ui/pages/error_state.tsx';
import { LoadingState } from '../../../ui/pages/loading_state.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useToday } from '../../../ui/use_today.ts';
import { useWidth } from '../../../ui/use_width.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { LanguageFilter } from '../language_filter.tsx';
import { LearningEmptyState } from '../learning_empty_state.tsx';
import shared from '../learning_views.module.css';
import { RefreshableView } from '../refreshable_view.tsx';
import { type TileActions, BookReadingTile } from './book_reading_tile.tsx';
import { type LearningOverview, learningOverview } from './learning_overview.ts';
import { levelLabel, ratedLevels } from './level_label.ts';
import type { OverviewState } from './overview_state.ts';
import styles from './overview_view.module.css';

const twoColumnsFrom = 992;

interface OverviewViewProps extends TileActions {
  readonly state: OverviewState;
}

/** The last 14 days as a chart, and a tile for each book that was read. */
export function OverviewView(props: OverviewViewProps) {
  const { tr } = useViewContext();
  const { data, failed, filters, refresh } = useNotifier(props.state);
  const today = useToday();
  const overview = useMemo(() => data && learningOverview(data, filters, today), [data, filters, today]);
  if (failed) {
    const message = tr('阅读数据加载失败', 'Could not load reading data');
    return <ErrorState alone message={message} onRetry={refresh} retryTestId="error-retry" />;
  }
  if (!overview) return <LoadingState />;
  return (
    <RefreshableView onRefresh={refresh}>
      {overview.hasReading ? (
        <Columns {...props} overview={overview} />
      ) : (
        <div className={shared.centred}>
          {data?.stale && <SyncNote />}
          <LearningEmptyState />
        </div>
      )}
    </RefreshableView>
  );
}

/** The same elements side by side or one below the other, so that turning the device loses nothing. */
function Columns({ state, overview, ...actions }: OverviewViewProps & { readonly overview: LearningOverview }) {
  const { books, days, totals, languages } = overview;
  const { language, level } = state.filters;
  const body = useRef<HTMLDivElement>(null);
  const wide = useWidth(body) >= twoColumnsFrom && books.length > 0;
  return (
    <div
      ref={body}
      className={wide ? `${styles.body} ${styles.wide}` : styles.body}
      data-testid={wide ? 'learning-wide-overview' : undefined}
    >
      <div className={styles.header}>
        {state.data?.stale && <SyncNote />}
        {books.length > 0 && (
          <AppCard radius={12} padding="8px 12px 10px" margin="0 0 12px" testId="learning-chart-card">
            <ReadingCombinedChart days={days} totals={totals} />
          </AppCard>
        )}
      </div>
      <div className={styles.list}>
        <div className={shared.filters}>
          <LanguageFilter
            keyPrefix="learning-lang"
            languages={languages}
            value={language}
            onSelected={(chosen) => state.filter({ language: chosen })}
          />
          <LevelFilter value={level} onSelected={(chosen) => state.filter({ level: chosen })} />
        </div>
        {books.length === 0 && <LearningEmptyState />}
        <SteppedList key={`${language} ${level}`} items={books}>
          {(book) => <BookReadingTile key={book.bookKey} book={book} {...actions} />}
        </SteppedList>
      </div>
    </div>
  );
}

interface LevelFilterProps {
  readonly value: number | undefined;
  readonly onSelected: (level: number | undefined) => void;
}

function LevelFilter({ value, onSelected }: LevelFilterProps) {
  const context = useViewContext();
  const labelOf = (level: number | undefined) =>
    level === undefined ? context.tr('全部级别', 'All levels') : levelLabel(context, level);
  return (
    <LearningFilterButton
      buttonKey="learning-level-filter"
      title={context.tr('选择级别', 'Choose a level')}
      label={labelOf(value)}
      value={value}
      options={[undefined, ...ratedLevels, 0].map((level) => {
        return { value: level, label: labelOf(level), key: `learning-level-${level ?? 'all'}` };
      })}
      onSelected={onSelected}
    />
  );
}

function SyncNote() {
  const { tr } = useViewContext();
  return (
    <p className={styles.note} role="status">
      {tr(
        '云端暂未同步，当前仅显示本机记录。下拉可重试。',
        'Sync is unavailable. Showing records on this device. Pull down to retry.',
      )}
    </p>
  );
}
