/*
 * Draws the two activity charts from made-up days whose number can be switched between 0 and 300.
 * The values are computed from the index, so the same choice gives the same picture at each run.
 */
import { useState } from 'react';
import { englishNoun } from '../../src/common/format/english_count.ts';
import type { ChartDay } from '../../src/ui/charts/chart_values.ts';
import { DailyActivityChart } from '../../src/ui/charts/daily_activity_chart.tsx';
import { ReadingCombinedChart } from '../../src/ui/charts/reading_combined_chart.tsx';
import { LearningFilterButton } from '../../src/ui/controls/learning_filter_button.tsx';
import { AppCard } from '../../src/ui/pages/app_card.tsx';
import { PageScaffold } from '../../src/ui/pages/page_scaffold.tsx';
import { useViewContext } from '../../src/ui/view_context.ts';

/**
 * The gaps stand for days without a score, both single and in a row.
 */
const scores = [62, 89.5, undefined, 95, 100, undefined, undefined, 41, 70.25];

/**
 * The last day is 26 December 2026 whatever the count: 14 days begin on the 13th. For 300 days the
 * day number turns negative, and `Date` rolls it back into earlier months. A count of 0 gives an
 * empty list.
 */
function daysOf(count: number): readonly ChartDay[] {
  return Array.from({ length: count }, (_, index) => {
    // Minutes jump about below 75: 0, 37, 74, 36. The first day is thus an idle one.
    const minutes = (index * 37) % 75;
    return {
      date: new Date(2026, 11, 27 - count + index),
      seconds: minutes * 60,
      activeSeconds: minutes * 50,
      readChars: minutes * 700,
      translatedChars: minutes * 90,
      wordLookups: (index * 13) % 41,
      sentenceLookups: index % 4,
      paragraphLookups: index % 2,
      autonomy: scores[(index + 6) % scores.length],
    };
  });
}

export function ChartsPage() {
  const { tr } = useViewContext();
  const [count, setCount] = useState(14);
  const days = daysOf(count);
  const labelOf = (number: number) => tr(`${number} 天`, `${number} days`);
  // The totals come from a fixed day of 37 minutes and don't follow the chosen count. The second
  // chart takes at most the last 14 days.
  return (
    <PageScaffold title="Charts" padding={16} wide>
      <LearningFilterButton
        buttonKey="chart-days"
        title={tr('天数', 'Days')}
        label={labelOf(count)}
        value={count}
        options={[0, 1, 7, 14, 300].map((value) => ({ value, label: labelOf(value), key: `chart-days-${value}` }))}
        onSelected={setCount}
      />
      <AppCard padding={12} margin="12px 0" radius={12}>
        <ReadingCombinedChart days={days} totals={{ ...daysOf(2)[1]!, books: 2, rounds: 3 }} />
      </AppCard>
      <AppCard padding={12} radius={12}>
        <DailyActivityChart
          title={tr('翻译', 'Translations')}
          unit={(value) => tr('次', englishNoun(value, 'time'))}
          points={days.slice(-14).map(({ date, wordLookups }) => ({ date, value: wordLookups }))}
        />
      </AppCard>
    </PageScaffold>
  );
}
