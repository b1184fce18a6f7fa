/*
 * Draws one value a day as bars and shows above them either the total with the daily average, or
 * the value and date of a selected day. The selected index is the only state: taps and arrow keys
 * set it, and the figures, the bars and the date labels all follow from it. Nothing is plotted
 * until the measured width leaves room beside the margins. The drawing itself is hidden from
 * screen readers, which get every day's value from the label of the area around it.
 */
import { type KeyboardEvent, type MouseEvent, useRef, useState } from 'react';
import { clamp } from '../../common/clamp.ts';
import { formatNumber } from '../../common/format/format_number.ts';
import { sum } from '../../common/sum.ts';
import { useWidth } from '../use_width.ts';
import { useViewContext } from '../view_context.ts';
import { axisDate, type ChartPoint, monthAndDay } from './chart_values.ts';
import drawing from './charts.module.css';
import styles from './daily_activity_chart.module.css';
import { layoutDailyDates } from './daily_dates.ts';
import { labelWidth } from './label_width.ts';

/**
 * The 18 below the baseline hold the dates, drawn at 97 + 11 = 108; the 10 above the plot hold the
 * number over the tallest bar.
 */
const height = 115;
const baseline = 97;
const plot = { top: 10, left: 22, right: 4 };
const keySteps: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };

export interface DailyActivityChartProps {
  readonly title: string;
  /** What stands after a number. */
  readonly unit: (value: number) => string;
  /** The oldest first. */
  readonly points: readonly ChartPoint[];
}

/** One number a day as bars, under their total or the value of the day that was tapped. */
export function DailyActivityChart({ title, unit, points }: DailyActivityChartProps) {
  const context = useViewContext();
  const { tr } = context;
  const area = useRef<HTMLDivElement>(null);
  const plotWidth = useWidth(area) - plot.left - plot.right;
  const [selectedIndex, setSelectedIndex] = useState<number>();
  // With nothing selected this reads points[-1], which is undefined. An index left over from a
  // longer list gives undefined too, so the figures fall back to the total.
  const selected = points[selectedIndex ?? -1];
  const total = sum(points.map(({ value }) => value));
  const withUnit = (value: number) => `${formatNumber(value)} ${unit(value)}`;
  // The divisor is at least 1, so an empty list averages to 0 rather than NaN.
  const average = withUnit(total / Math.max(points.length, 1));
  const spoken = points.map(
    ({ date, value }) => `${monthAndDay(context, date)} ${formatNumber(value)}${tr('', ' ')}${unit(value)}`,
  );

  const onClick = ({ clientX, currentTarget }: MouseEvent) => {
    const x = clientX - currentTarget.getBoundingClientRect().left - plot.left;
    if (x < 0 || x > plotWidth) return;
    // A tap on the very right edge would give points.length, so it is held to the last day: with 7
    // days over 280, x = 280 gives 7 and becomes 6. Tapping the selected day again clears the
    // selection.
    const index = Math.min(Math.floor((x / plotWidth) * points.length), points.length - 1);
    setSelectedIndex(index === selectedIndex ? undefined : index);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const step = keySteps[event.key];
    if (!step) return;
    event.preventDefault();
    // Without a selection the count starts just past the end, so either arrow first picks the
    // newest day: of 7, both 7 - 1 and 7 + 1 end at 6. At the ends the selection stays put.
    setSelectedIndex(clamp((selectedIndex ?? points.length) + step, 0, points.length - 1));
  };

  return (
    <div data-testid="daily-activity-chart">
      <p className={styles.title}>{title}</p>
      <div className={styles.figures} aria-live="polite">
        <strong>{withUnit(selected?.value ?? total)}</strong>
        {selected ? (
          <>
            <span className={styles.chosen}>{monthAndDay(context, selected.date)}</span>
            <button type="button" onClick={() => setSelectedIndex(undefined)}>
              {tr('查看总计', 'View totals')}
            </button>
          </>
        ) : (
          <span>{tr(`日均 ${average}`, `Daily average: ${average}`)}</span>
        )}
      </div>
      <div
        ref={area}
        className={styles.area}
        style={{ height }}
        role="img"
        tabIndex={0}
        aria-label={tr(`${title}，${spoken.join('；')}`, `${title}: ${spoken.join('; ')}`)}
        onClick={onClick}
        onKeyDown={onKeyDown}
      >
        {points.length > 0 && plotWidth > 0 && (
          <DailyPlot points={points} width={plotWidth} selectedIndex={selected && selectedIndex} />
        )}
      </div>
    </div>
  );
}

interface DailyPlotProps {
  readonly points: readonly ChartPoint[];
  readonly width: number;
  readonly selectedIndex: number | undefined;
}

function DailyPlot({ points, width, selectedIndex }: DailyPlotProps) {
  // At least 1, so that days that are all zero do not divide by zero in yOf and the three grid
  // values stay distinct as keys. A top value of 12.3 gives an axis to 13 with its middle line at
  // 6.5.
  const greatest = Math.max(1, ...points.map(({ value }) => Math.ceil(value)));
  const yOf = (value: number) => baseline - ((baseline - plot.top) * value) / greatest;
  // layoutDailyDates divides the same width by the same number of days, which keeps the dates
  // under their bars.
  const slot = width / points.length;
  const barWidth = slot * (points.length > 7 ? 0.54 : 0.44);
  // The selected date is measured semibold, so its wider label is the one that neighbours are kept
  // clear of.
  const dateWidths = points.map(({ date }, index) => labelWidth(axisDate(date), index === selectedIndex));
  const lookOf = (index: number) => (index === selectedIndex ? styles.chosen : undefined);
  return (
    <svg className={drawing.drawing} style={{ left: plot.left }} width={width} height={height} aria-hidden="true">
      {[0, greatest / 2, greatest].map((value) => (
        <g key={value} transform={`translate(0 ${yOf(value)})`}>
          <line className={drawing.grid} x2={width} />
          <text x={-plot.left}>{formatNumber(value)}</text>
        </g>
      ))}
      {points.map(
        ({ value }, index) =>
          value > 0 && (
            <g key={index} className={lookOf(index)} transform={`translate(${slot * (index + 0.5)} ${yOf(value)})`}>
              <rect
                className={styles.bar}
                x={-barWidth / 2}
                width={barWidth}
                height={baseline - yOf(value)}
                rx={3}
                fillOpacity={(selectedIndex ?? index) === index ? 1 : 0.3}
              />
              <text y={-6.5} fontSize={9} textAnchor="middle">
                {formatNumber(value)}
              </text>
            </g>
          ),
      )}
      {layoutDailyDates(dateWidths, width, selectedIndex).map(({ index, left }) => (
        <text
          key={index}
          className={lookOf(index)}
          x={left}
          y={baseline + 11}
          data-testid={`daily-activity-date-${index}`}
        >
          {axisDate(points[index]!.date)}
        </text>
      ))}
    </svg>
  );
}
