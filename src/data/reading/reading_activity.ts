import { dayKey } from '../../common/format/format_date.ts';
import { parseIsoTime } from '../../common/format/iso_time.ts';
import { recordOf } from '../../common/record_of.ts';
import { sum } from '../../common/sum.ts';
import type { ReadingCounts, ReadingMetricDay } from './reading_metric_day.ts';
import { oldestFirst, readingCounters } from './reading_metric_day.ts';
import type { ReadingRound } from './reading_round.ts';
import type { SecondsByDay } from './reading_time.ts';

/** A day in the charts, or a whole round where these stand side by side. */
export interface ReadingActivityDay extends ReadingCounts {
  /** Local midnight. */
  readonly date: Date;
  readonly seconds: number;
  /** From 0 to 100; none when too little was read to tell. */
  readonly autonomy: number | undefined;
  /** What stands in place of the date where the entry is a round. */
  readonly label?: string;
  readonly detailTitle?: string;
  readonly elementKey?: string;
}

export interface ReadingActivityTotals extends ReadingCounts {
  readonly books: number;
  readonly rounds: number;
  readonly seconds: number;
}

export interface DailyActivityPoint {
  /** Local midnight. */
  readonly date: Date;
  readonly value: number;
}

/** Seconds by book and by day. */
export type SecondsByBookDay = ReadonlyMap<string, SecondsByDay>;

/** How far a reader does without translation, from 0 to 100; none for less text than tells anything. */
export function readingAutonomy(readChars: number, translatedChars: number, wordLookups: number): number | undefined {
  if (readChars < 5000 || translatedChars < 0 || translatedChars > readChars || wordLookups < 0) return undefined;
  const lookupLoad = Math.min((wordLookups * 1000) / readChars / 40, 1);
  return Math.round((1 - translatedChars / readChars) * 100 * (1 - 0.35 * lookupLoad));
}

/** The last days with their values, the oldest first and today last; 0 where there is none. */
export function recentActivityPoints(
  values: ReadonlyMap<string, number>,
  days: number,
  now = new Date(),
): readonly DailyActivityPoint[] {
  return Array.from({ length: Math.max(days, 0) }, (_, index) => {
    const date = new Date(now.getFullYear(), now.getMonth(), now.getDate() - days + 1 + index);
    return { date, value: values.get(dayKey(date)) ?? 0 };
  });
}

/** What was read in these rounds on each of the last days. */
export function buildReadingActivity(
  secondsByBookDay: SecondsByBookDay,
  rounds: readonly ReadingRound[],
  metricDays: readonly ReadingMetricDay[],
  { days = 14, now = new Date() } = {},
): readonly ReadingActivityDay[] {
  const dates = recentActivityPoints(new Map(), days, now).map(({ date }) => date);
  return activityOn(dates, secondsByBookDay, rounds, metricDays);
}

/** The same on days of the caller's choice. */
export function activityOn(
  dates: readonly Date[],
  secondsByBookDay: SecondsByBookDay,
  rounds: readonly ReadingRound[],
  metricDays: readonly ReadingMetricDay[],
): readonly ReadingActivityDay[] {
  const books = new Set(rounds.map(({ bookKey }) => bookKey));
  const increases = new Map<string, ReadingCounts[]>();
  const scores = new Map<string, { readonly score: number; readonly weight: number }[]>();
  for (const [round, days] of daysOfRounds(rounds, metricDays)) {
    let previous: ReadingMetricDay | undefined;
    for (const day of days) {
      // What a round had counted before its days were kept belongs to none of them.
      const isOwn = previous || round.keepsDays || day.day <= dayKey(round.startedAt);
      if (isOwn) addTo(increases, day.day, increaseOf(day, previous));
      const score = readingAutonomy(day.readChars, day.translatedChars, day.wordLookups);
      if (score !== undefined) addTo(scores, day.day, { score, weight: day.readChars });
      previous = day;
    }
  }
  return dates.map((date) => {
    const key = dayKey(date);
    const samples = scores.get(key) ?? [];
    const weight = sum(samples.map((sample) => sample.weight));
    return {
      date,
      seconds: sum([...books].map((book) => secondsByBookDay.get(book)?.get(key) ?? 0)),
      ...sumCounts(increases.get(key) ?? []),
      autonomy: weight > 0 ? sum(samples.map((sample) => sample.score * sample.weight)) / weight : undefined,
    };
  });
}

export function sumCounts(parts: readonly ReadingCounts[]): ReadingCounts {
  return recordOf(readingCounters, (counter) => sum(parts.map((part) => part[counter])));
}

/** The local midnight that a day's key means; undefined for what is no such key. */
export function parseDayKey(key: string): Date | undefined {
  return /^\d{4}-\d\d-\d\d$/.test(key) ? parseIsoTime(key) : undefined;
}

/** Each round with its own days, in their order. */
function daysOfRounds(rounds: readonly ReadingRound[], metricDays: readonly ReadingMetricDay[]) {
  const byIdentity = new Map(rounds.map((round) => [round.identity, { round, days: [] as ReadingMetricDay[] }]));
  for (const day of metricDays) byIdentity.get(day.roundIdentity)?.days.push(day);
  return Array.from(byIdentity.values(), ({ round, days }) => [round, oldestFirst(days)] as const);
}

/** Never below 0, and never more than there is: other devices' records may be out of order. */
export function increaseOf(day: ReadingCounts, previous: ReadingCounts | undefined): ReadingCounts {
  return recordOf(readingCounters, (counter) => {
    const now = Math.max(day[counter], 0);
    return Math.min(Math.max(now - (previous?.[counter] ?? 0), 0), now);
  });
}

function addTo<T>(lists: Map<string, T[]>, key: string, value: T): void {
  lists.set(key, [...(lists.get(key) ?? []), value]);
}
