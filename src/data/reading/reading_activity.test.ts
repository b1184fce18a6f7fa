/*
 * Tests the autonomy score and the activity by day that is built from rounds, their metric days
 * and the seconds of each book. A metric day holds a round's running totals, so the expected
 * figures are differences between neighbouring days. The fixtures are deliberately out of order,
 * and include a round and a book that must be ignored.
 */
import { expect, test } from 'vitest';
import { buildReadingActivity, readingAutonomy } from './reading_activity.ts';
import { ReadingMetricDay } from './reading_metric_day.ts';
import { ReadingRound } from './reading_round.ts';

// In the row with 200 lookups and 2500 translated, lookups are half of the full load: 75 × (1 −
// 0.35 × 0.5) = 61.9, rounded to 62. With 4000 the load is capped at 1, which leaves 65.
test.each([
  [4999, 0, 0, undefined],
  [5000, 5001, 0, undefined],
  [5000, 0, -1, undefined],
  [10_000, 0, 0, 100],
  [10_000, 2500, 200, 62],
  [10_000, 0, 200, 83],
  [10_000, 0, 4000, 65],
  [10_000, 10_000, 0, 0],
])('%i characters, %i of them translated, and %i words looked up', (read, translated, lookups, score) => {
  expect(readingAutonomy(read, translated, lookups)).toBe(score);
});

const now = new Date(2026, 2, 10, 12);
const round = (id: string, startedAt: Date, bookKey = 'a') =>
  new ReadingRound({ id, bookKey, startedAt, deviceId: 'd' });
const day = (roundId: string, key: string, readChars: number, translatedChars = 0) =>
  new ReadingMetricDay({ roundId, deviceId: 'd', day: key, readChars, translatedChars });

test('a day shows what was added to the rounds on it, and a score weighted by their text', () => {
  const rounds = [round('old', new Date(2026, 1, 1)), round('new', new Date(2026, 2, 8, 9), 'b')];
  const metricDays = [
    day('new', '2026-03-10', 30_000, 18_000),
    day('old', '2026-03-09', 6000),
    day('old', '2026-03-10', 10_000, 2000),
    day('new', '2026-03-08', 1200),
    day('new', '2026-03-09', 900),
    day('gone', '2026-03-10', 7000),
  ];
  const seconds = new Map([
    ['a', new Map([['2026-03-10', 50]])],
    [
      'b',
      new Map([
        ['2026-03-07', 5],
        ['2026-03-10', 10],
      ]),
    ],
    ['c', new Map([['2026-03-10', 99]])],
  ]);
  // On the 10th, 30,000 − 900 and 10,000 − 6000 make 33,100 characters, and scores of 40 and 80,
  // weighted by 30,000 and 10,000, make 50. On the 9th, one round's total shrinks and the other's
  // first day comes after its start, so neither adds characters.
  const activity = buildReadingActivity(seconds, rounds, metricDays, { days: 4, now });
  expect(activity.map((each) => [each.date.getDate(), each.seconds, each.readChars, each.autonomy])).toEqual([
    [7, 5, 0, undefined],
    [8, 0, 1200, undefined],
    [9, 0, 0, 100],
    [10, 60, 33_100, 50],
  ]);
});

test('there are as many days as asked for, also without rounds and across a change of the clocks', () => {
  expect(buildReadingActivity(new Map(), [], [], { days: 0 })).toEqual([]);
  const days = buildReadingActivity(new Map(), [], [], { now });
  expect(days.map(({ date }) => [date.getDate(), date.getHours()])).toEqual(
    [25, 26, 27, 28, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10].map((date) => [date, 0]),
  );
});
