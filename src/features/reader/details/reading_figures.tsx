/*
 * Shows the reading figures of a book: a round filter, a notice while the data is stale, three
 * totals, a chart and a summary of translation help. The round chosen lives outside and comes in
 * as `roundId`; a choice leaves through `onRound` and returns as a new prop. Totals and chart come
 * from the filtered data, while the filter's options and the comparison in the summary need the
 * full list of rounds.
 */
import { memo } from 'react';
import { englishCount } from '../../../common/format/english_count.ts';
import { formatReadingDuration } from '../../../common/format/format_reading_duration.ts';
import type { ReadingDetailData } from '../../../data/reading/reading_detail_data.ts';
import { ReadingCombinedChart } from '../../../ui/charts/reading_combined_chart.tsx';
import { LearningFilterButton } from '../../../ui/controls/learning_filter_button.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './reading_detail_sheet.module.css';
import { roundOptions, type RoundSummary, roundSummary } from './round_texts.ts';

export interface ReadingFiguresProps {
  readonly data: ReadingDetailData;
  /**
   * Undefined stands for all rounds, as in the first filter option. Any other value must be the id
   * of a round in `data`, because the button's label is looked up by it without a fallback.
   */
  readonly roundId: string | undefined;
  readonly onRound: (id: string | undefined) => void;
}

/** Time, chart and help needed, of all rounds of a book or of one. */
export const ReadingFigures = memo(function ReadingFigures({ data, roundId, onRound }: ReadingFiguresProps) {
  const context = useViewContext();
  const { tr, isEnglish: english } = context;
  // Taken before filtering, so that the choice and its count stay complete while a single round is
  // shown.
  const rounds = data.chronologicalRounds;
  const options = roundOptions(context, rounds);
  const shown = data.filterByRound(roundId);
  const days = shown.readingDays;
  // The labels also serve as React keys below, so no two may be equal in either language.
  const figures = [
    [tr('累计时长', 'Total time'), formatReadingDuration(shown.totalSeconds, { english })],
    [tr('阅读天数', 'Days read'), tr(`${days} 天`, englishCount(days, 'day'))],
    [tr('单日阅读最久', 'Longest day'), formatReadingDuration(shown.bestDaySeconds, { english })],
  ];
  return (
    <>
      <div>
        <LearningFilterButton
          buttonKey="reading-detail-round-filter"
          title={tr(`阅读轮次（${rounds.length}）`, `Reading rounds (${rounds.length})`)}
          label={options.find(({ value }) => value === roundId)!.label}
          value={roundId}
          options={options}
          onSelected={onRound}
        />
      </div>
      {data.stale && (
        <p className={styles.quiet}>
          {tr('云端暂未同步，当前显示已保存记录', 'Showing saved records while sync is unavailable')}
        </p>
      )}
      <dl className={`${styles.card} ${styles.figures}`}>
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt className={styles.quiet}>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <div className={styles.card}>
        <ReadingCombinedChart days={shown.activity(roundId === undefined, english)} totals={shown.totals} />
      </div>
      <ReadingRoundSummary summary={roundSummary(context, shown.rounds, rounds, roundId)} />
    </>
  );
});

/**
 * Without a summary, which is the case before the first round, a hint takes the place of the card.
 */
function ReadingRoundSummary({ summary }: { readonly summary: RoundSummary | undefined }) {
  const { tr } = useViewContext();
  if (!summary) {
    return (
      <p className={`${styles.quiet} ${styles.noRound}`}>
        {tr('继续阅读后展示翻译与能力数据', 'Continue reading to see translation and reading stats')}
      </p>
    );
  }
  return (
    <section className={`${styles.card} ${styles.summary}`}>
      <h3>{summary.heading}</h3>
      <p>{summary.shares}</p>
      <p className={styles.quiet}>{summary.lookups}</p>
      {summary.comparison && <p className={styles.comparison}>{summary.comparison}</p>}
    </section>
  );
}
