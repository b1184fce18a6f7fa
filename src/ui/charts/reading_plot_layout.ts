import { ReadingChartScale } from './chart_scale.ts';
import { type ChartDay, translationsOf } from './chart_values.ts';

export const plotHeight = 125;
export const plotTop = 6;
export const baseline = plotHeight - 18;
/** The room of the two axes beside the days. */
export const axisLeft = 24;
export const axisRight = 22;

const mostDaysThatFit = 14;
const leastSlot = 17.5;
const scrolledSlot = 36;
/** From here on a date or a score has room beside its neighbours. */
const roomySlot = 34;

/** Where the days of the combined chart lie in a chart of some width, counted from the left axis. */
export class ReadingPlotLayout {
  readonly timeScale: ReadingChartScale;
  readonly translationScale: ReadingChartScale;
  readonly scrolls: boolean;
  /** Of all days together. */
  readonly width: number;
  readonly slot: number;

  constructor(
    readonly days: readonly ChartDay[],
    readonly chartWidth: number,
  ) {
    this.timeScale = new ReadingChartScale(Math.max(0, ...days.map(minutesOf)), { minimumStep: 0.5 });
    this.translationScale = new ReadingChartScale(Math.max(0, ...days.map(translationsOf)));
    const room = Math.max(1, chartWidth - axisLeft - axisRight);
    this.scrolls = days.length > mostDaysThatFit || room < days.length * leastSlot;
    this.width = this.scrolls ? Math.max(room, days.length * scrolledSlot) : room;
    this.slot = this.width / days.length;
  }

  centre(index: number): number {
    return this.slot * (index + 0.5);
  }

  showsDate(index: number): boolean {
    return !this._crowded || (this.days.length - 1 - index) % 2 === 0;
  }

  showsScore(index: number, selectedIndex: number | undefined): boolean {
    return !this._crowded || index === selectedIndex || index === this.days.length - 1;
  }

  /** The path through one fraction of the height for each day; it breaks off at a day without. */
  line(fractions: readonly (number | undefined)[]): string {
    const steps = fractions.map((fraction, index) => {
      if (fraction === undefined) return '';
      return `${fractions[index - 1] === undefined ? 'M' : 'L'}${this.centre(index)} ${yOf(fraction)}`;
    });
    return steps.join('');
  }

  private get _crowded(): boolean {
    return this.slot < roomySlot && this.days.length > 7;
  }
}

export function minutesOf({ seconds }: ChartDay): number {
  return seconds / 60;
}

export function yOf(fraction: number): number {
  return baseline - (baseline - plotTop) * fraction;
}
