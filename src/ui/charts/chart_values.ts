import type { LanguageContext } from '../../common/app_language.ts';

/** What was done while reading, on one day or in all. */
export interface ChartCounts {
  readonly seconds: number;
  readonly activeSeconds: number;
  readonly readChars: number;
  readonly translatedChars: number;
  readonly wordLookups: number;
  readonly sentenceLookups: number;
  readonly paragraphLookups: number;
}

/** One place in the row of the combined chart: a day, or what stands for one. */
export interface ChartDay extends ChartCounts {
  readonly date: Date;
  /** From 0 to 100. */
  readonly autonomy: number | undefined;
  /** These three stand in place of what is made from the date. */
  readonly label?: string;
  readonly detailTitle?: string;
  readonly elementKey?: string;
}

export interface ChartTotals extends ChartCounts {
  readonly books: number;
  readonly rounds: number;
}

export interface ChartPoint {
  readonly date: Date;
  readonly value: number;
}

export function translationsOf({ wordLookups, sentenceLookups, paragraphLookups }: ChartCounts): number {
  return wordLookups + sentenceLookups + paragraphLookups;
}

/** As it stands under a chart: "3/7". */
export function axisDate(date: Date): string {
  return `${date.getMonth() + 1}/${date.getDate()}`;
}

/** As it stands in a sentence. */
export function monthAndDay({ tr }: LanguageContext, date: Date): string {
  return tr(`${date.getMonth() + 1}月${date.getDate()}日`, axisDate(date));
}
