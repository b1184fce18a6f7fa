/*
 * Draws the combined chart as two SVGs: a fixed one with the grid and the numbers of both axes,
 * and one with the days, which may be wider and scroll. Both take their scales and positions from
 * the same layout, and yOf turns a fraction of the height into a coordinate. Time and translations
 * are scaled each by its own axis, while the score is always a share of 100.
 */
import { clamp } from '../../common/clamp.ts';
import { formatNumber } from '../../common/format/format_number.ts';
import { ReadingChartScale } from './chart_scale.ts';
import { axisDate, translationsOf } from './chart_values.ts';
import styles from './charts.module.css';
import { labelWidth } from './label_width.ts';
import type { ReadingPlotLayout } from './reading_plot_layout.ts';
import { axisLeft, axisRight, baseline, minutesOf, plotHeight, plotTop, yOf } from './reading_plot_layout.ts';

/** The grid with its two axes, which stay while the days scroll. */
export function ReadingAxes({ layout, english }: { readonly layout: ReadingPlotLayout; readonly english: boolean }) {
  // Five grid lines cut the height into quarters and each stands for a whole number of steps, so
  // one set of lines serves both axes. For a greatest time of 37 minutes the step is 10 and the
  // labels run from 0 to 40.
  const { chartWidth, timeScale, translationScale } = layout;
  const right = chartWidth - axisRight;
  return (
    <svg className={styles.drawing} width={chartWidth} height={plotHeight} aria-hidden="true">
      {[0, 1, 2, 3, 4].map((tick) => (
        <g key={tick} transform={`translate(0 ${yOf(tick / 4)})`}>
          <line className={styles.grid} x1={axisLeft} x2={right} />
          <text className={styles.time} x={axisLeft - 5} textAnchor="end">
            {ReadingChartScale.label(english, tick * timeScale.step)}
          </text>
          <text className={styles.translations} x={right + 5}>
            {ReadingChartScale.label(english, tick * translationScale.step)}
          </text>
        </g>
      ))}
    </svg>
  );
}

interface ReadingPlotProps {
  readonly layout: ReadingPlotLayout;
  readonly selectedIndex: number | undefined;
}

/** The days themselves: bars for the time, a line each for translations and score. */
export function ReadingPlot({ layout, selectedIndex }: ReadingPlotProps) {
  const { days, slot, timeScale, translationScale } = layout;
  // Narrow slots shrink the bar, 17.5 giving 9.1; from about 19.3 on it stays at 10.
  const barWidth = Math.min(10, 0.52 * slot);
  // Days without a score stay undefined instead of becoming 0, which is what makes the line break
  // off there. Only the drawn height is clamped; the label shows the score as given.
  const scores = days.map(({ autonomy }) => (autonomy === undefined ? undefined : clamp(autonomy / 100, 0, 1)));
  return (
    <svg className={styles.drawing} width={layout.width} height={plotHeight} aria-hidden="true">
      {days.map((day, index) => {
        // A day without reading time ends up on the baseline and gets no bar. The group around it
        // is moved to the day's centre, so x values inside count from there.
        const top = yOf(timeScale.fraction(minutesOf(day)));
        return (
          <g key={index} transform={`translate(${layout.centre(index)} 0)`}>
            {index === selectedIndex && (
              <rect
                className={styles.highlight}
                x={-slot / 2}
                y={plotTop}
                width={slot}
                height={baseline - plotTop}
                rx={4}
              />
            )}
            {top < baseline && (
              <rect
                className={styles.timeBar}
                x={-barWidth / 2}
                y={top}
                width={barWidth}
                height={baseline - top}
                rx={3}
              />
            )}
            {layout.showsDate(index) && (
              <text y={baseline + 11} textAnchor="middle">
                {day.label ?? axisDate(day.date)}
              </text>
            )}
          </g>
        );
      })}
      <g className={styles.translations}>
        <Line layout={layout} fractions={days.map((day) => translationScale.fraction(translationsOf(day)))} />
      </g>
      <g className={styles.score}>
        <Line layout={layout} fractions={scores} />
        {days.map(
          ({ autonomy }, index) =>
            autonomy !== undefined &&
            layout.showsScore(index, selectedIndex) && (
              <ScoreLabel key={index} score={autonomy} x={layout.centre(index)} y={yOf(scores[index]!)} />
            ),
        )}
      </g>
    </svg>
  );
}

interface LineProps {
  readonly layout: ReadingPlotLayout;
  readonly fractions: readonly (number | undefined)[];
}

/**
 * The circles are needed besides the path: a day between two gaps yields a lone "M", which draws
 * nothing, and would otherwise not be seen.
 */
function Line({ layout, fractions }: LineProps) {
  return (
    <>
      <path className={styles.line} d={layout.line(fractions)} />
      {fractions.map(
        (fraction, index) =>
          fraction !== undefined && <circle key={index} cx={layout.centre(index)} cy={yOf(fraction)} r={3} />,
      )}
    </>
  );
}

/** Above its point, or below where that is near the top. */
function ScoreLabel({ score, x, y }: { readonly score: number; readonly x: number; readonly y: number }) {
  const text = formatNumber(score);
  const width = labelWidth(text) + 4;
  // At 95 the point lies at about 11, so a label 12 higher would leave the drawing; it goes 13
  // below instead. At 50 the point is at 56.5 and the label at 44.5.
  return (
    <g transform={`translate(${x} ${score >= 90 ? y + 13 : y - 12})`}>
      <rect className={styles.backing} x={-width / 2} y={-8} width={width} height={16} rx={3} />
      <text textAnchor="middle">{text}</text>
    </g>
  );
}
