import { useMemo } from 'react';
import { englishNoun } from '../../../common/format/english_count.ts';
import { DailyActivityChart } from '../../../ui/charts/daily_activity_chart.tsx';
import { LearningFilterButton } from '../../../ui/controls/learning_filter_button.tsx';
import { SteppedList } from '../../../ui/lists/stepped_list.tsx';
import { AppCard } from '../../../ui/pages/app_card.tsx';
import { ErrorState } from '../../../ui/pages/error_state.tsx';
import { LoadingState } from '../../../ui/pages/loading_state.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useToday } from '../../../ui/use_today.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { LanguageFilter } from '../language_filter.tsx';
import { LearningEmptyState } from '../learning_empty_state.tsx';
import shared from '../learning_views.module.css';
import { RefreshableView } from '../refreshable_view.tsx';
import { type VocabData, vocabList } from './vocab_list.ts';
import styles from './vocab_page.module.css';
import type { VocabPageState } from './vocab_page_state.ts';
import { VocabTile } from './vocab_tile.tsx';

/** Every word that was looked up, under a chart of the last 14 days' lookups. */
export function VocabPage({ state }: { readonly state: VocabPageState }) {
  const { tr } = useViewContext();
  const { data, failed, onDevice, refresh } = useNotifier(state);
  if (failed) {
    const message = onDevice
      ? tr('查词记录加载失败，请重试', 'Could not load lookup history. Try again.')
      : tr('生词本加载失败，请检查网络', 'Could not load vocabulary. Check your connection.');
    return <ErrorState alone message={message} onRetry={refresh} retryTestId="vocab-retry" />;
  }
  if (!data) return <LoadingState />;
  const { activity, words, pending } = data;
  return (
    <RefreshableView onRefresh={refresh}>
      {activity && !activity.hasRecords && words.length === 0 && pending === 0 ? (
        <div className={shared.centred}>
          <LearningEmptyState testId="vocab-empty" />
        </div>
      ) : (
        <Words state={state} data={data} />
      )}
    </RefreshableView>
  );
}

function Words({ state, data }: { readonly state: VocabPageState; readonly data: VocabData }) {
  const context = useViewContext();
  const { tr } = context;
  const { language, sort, deleting } = state;
  const { activity, partial, pending } = data;
  const today = useToday();
  const list = useMemo(() => vocabList(data, language, sort, today), [data, language, sort, today]);
  const { points, languages } = list;
  const words = deleting.size === 0 ? list.words : list.words.filter(({ entry }) => !deleting.has(entry.id));
  const sortLabels = { latest: tr('最新翻译', 'Most recent'), frequency: tr('最多翻译', 'Most translated') };
  return (
    <div className={styles.body} aria-busy={partial}>
      <div className={styles.activity}>
        {points ? (
          <AppCard radius={12} padding="10px 12px">
            <DailyActivityChart
              title={tr('近 14 天累计翻译', 'Translations over the last 14 days')}
              unit={(value) => tr('次', englishNoun(value, 'time'))}
              points={points}
            />
          </AppCard>
        ) : activity ? (
          !partial && <LearningEmptyState testId="vocab-empty" />
        ) : (
          <p className={styles.unavailable}>
            {tr('查词统计暂不可用，下拉刷新后重试', 'Lookup stats are unavailable. Pull down to retry.')}
          </p>
        )}
      </div>
      <div className={shared.filters}>
        <LanguageFilter
          keyPrefix="vocab-lang"
          languages={languages}
          value={language}
          onSelected={(chosen) => state.filterBy(chosen)}
        />
        <LearningFilterButton
          buttonKey="vocab-sort-filter"
          title={tr('查词排序', 'Sort lookups')}
          label={sortLabels[sort]}
          value={sort}
          options={(['latest', 'frequency'] as const).map((value) => {
            return { value, label: sortLabels[value], key: `vocab-sort-${value}` };
          })}
          onSelected={(chosen) => state.sortBy(chosen)}
        />
      </div>
      {pending > 0 && (
        <p className={styles.pending} data-testid="vocab-pending-hint">
          {tr(`${pending} 条查词待联网同步`, `Lookups awaiting sync: ${pending}`)}
        </p>
      )}
      {words.length === 0 && !partial && (points || !activity) && <LearningEmptyState testId="vocab-empty" />}
      <SteppedList key={`${language} ${sort}`} items={words}>
        {(word, index) => (
          <VocabTile key={word.entry.id} word={word} separated={index > 0} state={state} page={context} />
        )}
      </SteppedList>
    </div>
  );
}
