/*
 * Lays out reading time, translations and score for a run of days, and opens the details of a day
 * that is tapped. One ReadingPlotLayout, made anew on each render from the days and the measured
 * width, is shared by the axes, the plot and the row of tap targets, which keeps the three in
 * agreement. The axes stand outside the box that scrolls; plot and tap targets lie inside it. The
 * selected index lives only as long as the details of that day are awaited.
 */
import { useRef, useState } from 'react';
import { dayKey } from '../../common/format/format_date.ts';
import { IconButton } from '../controls/buttons.tsx';
import { Tappable } from '../controls/tappable.tsx';
import { showExplanation } from '../layers/explanation_dialog.tsx';
import { useWidth } from '../use_width.ts';
import { useViewContext, type ViewContext } from '../view_context.ts';
import type { ChartDay, ChartTotals } from './chart_values.ts';
import series from './charts.module.css';
import { spokenDay } from './day_details.ts';
import { showDayDetails } from './day_details_sheet.tsx';
import styles from './reading_combined_chart.module.css';
import { ReadingAxes, ReadingPlot } from './reading_plot.tsx';
import { axisLeft, axisRight, plotHeight, ReadingPlotLayout } from './reading_plot_layout.ts';

export interface ReadingCombinedChartProps {
  /** The oldest first. */
  readonly days: readonly ChartDay[];
  /**
   * Passed on to the details as given; nothing here adds up the days, so the caller has to keep
   * both in step.
   */
  readonly totals: ChartTotals;
}

/** Reading time, translations and the score of a run of days; a tap on a day tells its numbers. */
export function ReadingCombinedChart({ days, totals }: ReadingCombinedChartProps) {
  const context = useViewContext();
  const { tr } = context;
  const area = useRef<HTMLDivElement>(null);
  // A list without days makes the slot a division by zero, and an unmeasured area gives no width.
  // The layout is therefore drawn from only when there are days and chartWidth is above 0.
  const layout = new ReadingPlotLayout(days, useWidth(area));
  const [selectedIndex, setSelectedIndex] = useState<number>();

  // The index comes from mapping over the same days, so the entry exists.
  const openDay = async (index: number) => {
    // Selected before the sheet opens, so the day is highlighted behind it and, in a crowded
    // chart, also shows its score. The highlight goes once the promise of the sheet resolves.
    setSelectedIndex(index);
    await showDayDetails(context, days[index]!, totals);
    setSelectedIndex(undefined);
  };

  // The tap targets get the layout's full width and the plot's height, so they cover all days even
  // where these reach beyond the visible part. Tap and long press do the same.
  return (
    <div className={styles.chart} data-testid="reading-combined-chart">
      <div className={styles.head}>
        <ul className={styles.legend}>
          <li>
            <span className={series.time} />
            {tr('阅读时长', 'Reading time')}
          </li>
          <li>
            <span className={series.translations} />
            {tr('翻译次数', 'Translations')}
          </li>
          <li>
            <span className={series.score} />
            {tr('自主阅读（0–100）', 'Independent reading (0–100)')}
          </li>
        </ul>
        <IconButton
          icon="help"
          size={16}
          tooltip={tr('图表说明', 'About this chart')}
          onTap={() => explainChart(context)}
          testId="reading-chart-help"
        />
      </div>
      <div className={styles.axisTitles}>
        <span className={series.time}>{tr('阅读（分钟）', 'Reading (min)')}</span>
        <span className={series.translations}>{tr('翻译（次）', 'Translations')}</span>
      </div>
      <div ref={area} className={styles.area} style={{ height: plotHeight }}>
        {days.length > 0 && layout.chartWidth > 0 && (
          <>
            <ReadingAxes layout={layout} english={context.isEnglish} />
            <div
              className={layout.scrolls ? `${styles.days} ${styles.scroller}` : styles.days}
              style={{ left: axisLeft, right: axisRight }}
              data-testid={layout.scrolls ? 'reading-chart-scroll' : undefined}
            >
              <ReadingPlot layout={layout} selectedIndex={selectedIndex} />
              <div className={styles.cells} style={{ width: layout.width, height: plotHeight }}>
                {days.map((day, index) => (
                  <Tappable
                    key={index}
                    label={spokenDay(context, day)}
                    onTap={() => openDay(index)}
                    onLongPress={() => openDay(index)}
                    testId={day.elementKey ?? `reading-chart-day-${dayKey(day.date)}`}
                  >
                    {null}
                  </Tappable>
                ))}
              </div>
            </div>
          </>
        )}
      </div>
    </div>
  );
}

/**
 * The 5000 characters named in these texts also stand in the row that dayRows gives for a missing
 * score, so the wording of both has to change together.
 */
function explainChart(context: ViewContext): Promise<void> {
  const { tr } = context;
  return showExplanation(context, tr('图表说明', 'About this chart'), [
    tr('点击柱子或数据点查看当天真实数值和累计数据。', 'Tap a bar or data point to see daily values and totals.'),
    tr(
      '蓝色阅读时长对应左轴（分钟），橙色翻译次数对应右轴（次），两侧刻度随当前范围调整。绿色自主阅读按0–100绘制，分数标在数据点旁，不读取左右轴。不同指标的高度和交点不能直接比较。',
      'The blue bars show reading time in minutes on the left axis. Orange points show translation counts on the right axis. Both scales adjust to the selected range. Green points show the independent reading score from 0 to 100. Read those scores next to the points. The series use different scales.',
    ),
    tr(
      '阅读样本不足5000字符时不画自主阅读指数。自主阅读指数反映翻译依赖，不代表理解正确率；建议同级别或单书比较。',
      'The independent reading score appears after 5,000 characters. It measures reliance on translation, so compare scores at the same level or within one book.',
    ),
  ]);
}
