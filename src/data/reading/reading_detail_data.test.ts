/*
 * Tests how a book's reading time is shared out among its rounds, and the totals, charts and
 * completions drawn from that. Most tests build the details directly from two rounds that meet on
 * 7 March 2025, with the seconds of the whole book given by day. The last one fills a store
 * through the tracker and loads the details from there. Because days are local, the clock is fixed
 * and the time zone is varied, and both are restored after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sum } from '../../common/sum.ts';
import { ReadingCompletionSummary, ReadingDetailData, readingRoundDateLabel } from './reading_detail_data.ts';
import { ReadingMetricDay } from './reading_metric_day.ts';
import { ReadingRound } from './reading_round.ts';
import { ReadingTimeTracker } from './reading_time_tracker.ts';
import { bookOf, openStore, range } from './testing/reading_in_tests.ts';

// Today is 20 March 2025: after every day on which the rounds were read, but before the 1 April
// that stands for a future day below.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2025, 2, 20, 12) }));
// Runs after a failed test as well, so that neither a stubbed time zone nor a stopped clock
// reaches the next one.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

const bookKey = 'imp_1';
/**
 * Months count from 0, so 2 is March.
 */
const local = (day: number, hour = 12) => new Date(2025, 2, day, hour);
// Made when they are asked for: a test may be in another time zone.
const finished = () => ({ startedAt: local(5), updatedAt: local(7), finishedAt: local(7, 9) });
/**
 * Ends at 9:00 on 7 March, an hour before the second round starts, which makes that the one day
 * both rounds cover. `more` is spread last, so a test can override any field.
 */
const first = (more = {}) => new ReadingRound({ id: '1', bookKey, ...finished(), activeSeconds: 300, ...more });
const second = (more = {}) =>
  new ReadingRound({ id: '2', bookKey, startedAt: local(7, 10), updatedAt: local(9), activeSeconds: 100, ...more });
/**
 * The seconds belong to the book, not to a round: dividing them is what is tested.
 */
const details = (rounds: ReadingRound[], seconds: Record<string, number>, metricDays: ReadingMetricDay[] = []) =>
  new ReadingDetailData(bookKey, rounds, metricDays, new Map(Object.entries(seconds)), false);

test.each([
  ['UTC', 0],
  ['America/New_York', 300],
  ['Asia/Shanghai', -480],
])('a day that two rounds share is split by their activity, in %s', (zone, offset) => {
  vi.stubEnv('TZ', zone);
  // Makes sure that the stub took effect, as the test would otherwise pass three times in the same
  // zone. The offset is in minutes behind UTC, so it is negative east of it.
  expect(new Date(2025, 0, 1).getTimezoneOffset()).toBe(offset);
  // The 80 seconds of the shared day are split 300 to 100 by the rounds' active seconds, into 60
  // and 20. The 6th lies in the first round alone.
  const data = details([second(), first()], { '2025-03-07': 80, '2025-03-06': 30 });
  expect([...data.dailySecondsForRound('1')]).toEqual([
    ['2025-03-07', 60],
    ['2025-03-06', 30],
  ]);
  expect([...data.dailySecondsForRound('2')]).toEqual([['2025-03-07', 20]]);
  const days = data.filterByRound('2').activity(false, true);
  expect(days.map(({ date, seconds }) => [readingRoundDateLabel(date, true), seconds])).toEqual([['2025-03-07', 20]]);
});

const idle = { activeSeconds: 0 };
/**
 * `activeSeconds` is the round's total at the end of that day, not what the day added.
 */
const recorded = (roundId: string, day: string, activeSeconds = 0) =>
  new ReadingMetricDay({ roundId, day, activeSeconds });
/**
 * Has no seconds, yet its mere presence gives the 15th to a round that was finished on the 7th.
 */
const readLater = recorded('1', '2025-03-15');

// Each row gives the rounds, the book's seconds by day, the metric days, and the seconds expected
// for rounds 1 and 2. Where both rounds have metric days on the 7th, the first gained 36,300 −
// 36,000 = 300 and the second 100, so 80 is split into 60 and 20; the whole totals would have
// given the first nearly everything.
test.each<[string, ReadingRound[], Record<string, number>, ReadingMetricDay[], number[]]>([
  ['no activity: the earlier round has it all', [first(idle), second(idle)], { '2025-03-07': 80 }, [], [80, 0]],
  [
    'characters count without seconds',
    [first({ ...idle, readChars: 100 }), second()],
    { '2025-03-07': 80 },
    [],
    [40, 40],
  ],
  ['a day outside all rounds is the last one’s', [first(), second()], { '2025-03-15': 7, '2025-03-01': 1 }, [], [0, 8]],
  ['a metric day tells that a round was read', [first(), second()], { '2025-03-15': 8 }, [readLater], [8, 0]],
  [
    'a long round that was only left open takes nothing from the new one',
    [first({ activeSeconds: 36_000 }), second({ activeSeconds: 1800 })],
    { '2025-03-07': 1800 },
    [recorded('1', '2025-03-05', 36_000), recorded('2', '2025-03-07', 1800)],
    [0, 1800],
  ],
  [
    'rounds read on the same day share it by what they gained on it',
    [first({ activeSeconds: 36_300 }), second({ activeSeconds: 5000 })],
    { '2025-03-07': 80 },
    [recorded('1', '2025-03-07', 36_300), recorded('1', '2025-03-05', 36_000), recorded('2', '2025-03-07', 100)],
    [60, 20],
  ],
  ['what is no day belongs to no round', [first(), second()], { soon: 5, '2025-02-31': 5 }, [], [0, 0]],
  ['a single round has it all', [first()], { soon: 5, '2025-03-15': 5 }, [], [10, 0]],
])('%s', (_, rounds, seconds, metricDays, expected) => {
  const data = details(rounds, seconds, metricDays);
  // The row with a single round asks for round 2 as well, so an unknown id has to give an empty
  // map.
  expect(['1', '2'].map((id) => sum([...data.dailySecondsForRound(id).values()]))).toEqual(expected);
});

test('figures, days and rounds of a book', () => {
  const none = details([], {});
  expect([none.totals.books, none.activity(true, true), none.readingDays, none.bestDaySeconds]).toEqual([0, [], 0, 0]);

  // All amounts count towards the 88 seconds, even under a key that is no date, and the day with 0
  // is no reading day. The chart keeps only the 7th: "soon" has no place on it and 1 April is
  // still to come.
  const unread = details([], { '2025-03-07': 80, soon: 5, '2025-04-01': 3, '2025-03-08': 0 });
  expect(unread.totals).toMatchObject({ books: 1, rounds: 0, seconds: 88 });
  expect([unread.readingDays, unread.bestDaySeconds]).toEqual([3, 80]);
  expect(unread.activity(true, true).map(({ seconds }) => seconds)).toEqual([80]);

  const rounds = [second(), first()];
  // Here the entries are rounds, the oldest first although they are passed newest first. Each is
  // labelled with its last day, which for the unfinished round is that of its last update.
  expect(details(rounds, { '2025-03-07': 80 }).activity(true, false)).toMatchObject([
    { seconds: 60, activeSeconds: 300, label: '3/7', detailTitle: '第 1 轮（2025年3月7日）· 数据详情' },
    { seconds: 20, activeSeconds: 100, label: '3/9', elementKey: 'reading-chart-round-2' },
  ]);
  // Only the first round has a `finishedAt`.
  const { count, latest } = new ReadingCompletionSummary(rounds);
  expect([count, latest]).toEqual([1, local(7, 9)]);
});

test.each([true, false])('the time that the tracker counts is in the details (device only: %s)', async (localOnly) => {
  const { store, session, device } = openStore({ localOnly });
  await session.restore();
  const key = localOnly ? 'imp_1' : '101';
  await store.ensureRound(bookOf(key));
  const tracker = new ReadingTimeTracker(session, device.preferences);
  tracker.start(key);
  // Of these 12 seconds, 10 are expected in the totals.
  vi.advanceTimersByTime(12_000);
  tracker.stop();
  await store.recordRead(key, [range(1, 1, 0, 500)], 10);
  vi.useRealTimers();
  const data = await ReadingDetailData.load(store, key);
  expect(data.totals).toMatchObject({ rounds: 1, seconds: 10, activeSeconds: 10, readChars: 500 });
});
