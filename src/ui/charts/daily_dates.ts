import { clamp } from '../../common/clamp.ts';

const gap = 8;

export interface DailyDateLabel {
  readonly index: number;
  /** From the left edge of the plot. */
  readonly left: number;
  readonly width: number;
}

/**
 * The dates that fit under a plot, of days whose labels are so wide. The selected day comes first, then the newest and
 * the oldest, then every so many days back from the newest.
 */
export function layoutDailyDates(
  widths: readonly number[],
  plotWidth: number,
  selectedIndex: number | undefined,
): readonly DailyDateLabel[] {
  if (plotWidth <= 0) return [];
  const slot = plotWidth / widths.length;
  const labels = widths.map((width, index) => {
    return { index, width, left: clamp(slot * (index + 0.5) - width / 2, 0, Math.max(plotWidth - width, 0)) };
  });
  const newest = labels.length - 1;
  const stride = Math.max(1, Math.ceil((Math.max(...widths) + gap) / slot));
  const regular = labels.filter(({ index }) => (newest - index) % stride === 0).reverse();

  const accepted: DailyDateLabel[] = [];
  for (const label of [labels[selectedIndex ?? -1], labels[newest], labels[0], ...regular]) {
    if (label && accepted.every((other) => areApart(label, other))) accepted.push(label);
  }
  return accepted;
}

function areApart(a: DailyDateLabel, b: DailyDateLabel): boolean {
  return a.left >= b.left + b.width + gap || b.left >= a.left + a.width + gap;
}
