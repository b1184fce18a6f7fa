import { clamp } from '../../common/clamp.ts';
import { formatNumber } from '../../common/format/format_number.ts';

const englishUnits = [
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
] as const;
const chineseUnits = [
  [1e8, '亿'],
  [1e4, '万'],
] as const;

/** An axis of four round steps that reaches the greatest value of its series. */
export class ReadingChartScale {
  readonly step: number;

  constructor(maxValue: number, { minimumStep = 1 } = {}) {
    const raw = Math.max(minimumStep, maxValue / 4);
    const power = 10 ** Math.floor(Math.log10(raw));
    const nice = [1, 2, 5].find((factor) => raw / power <= factor) ?? 10;
    this.step = Math.max(minimumStep, nice * power);
  }

  static label(english: boolean, value: number): string {
    const [size, suffix] = (english ? englishUnits : chineseUnits).find(([least]) => value >= least) ?? [1, ''];
    return `${formatNumber(value / size)}${suffix}`;
  }

  get maximum(): number {
    return 4 * this.step;
  }

  fraction(value: number): number {
    return clamp(value / this.maximum, 0, 1);
  }
}
