/*
 * Checks the reading overview and the paged fetch of progress that can feed it. The overview
 * combines library books, rows of the service and the seconds kept in the preferences, with and
 * without the service's books. The paged fetch is tested by the number of requests it makes. The
 * clock's date is fixed, since the month's total depends on it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { JsonObject } from '../../common/json_values.ts';
import { LibraryBook } from '../library/library_book.ts';
import { ServiceConnection } from '../testing/service_connection.ts';
import { ReadingStats, readAllProgress } from './reading_stats.ts';
import { dailyPrefix, totalPrefix } from './reading_time.ts';

// Noon on 7 March in local time, as months count from 0. Only Date is faked, so timers and
// promises run on as usual.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 7, 12) }));
afterEach(() => void vi.useRealTimers());

const books = [
  new LibraryBook({ id: 'imp_1', imported: true, fraction: 0.2 }),
  new LibraryBook({ id: 'imp_2', imported: true, finishedAt: new Date() }),
  new LibraryBook({ id: 'srv_7', bookId: '7', fraction: 0.5 }),
  new LibraryBook({ id: 'srv_8', bookId: '8' }),
];

/**
 * The first row finishes book 7 and the second puts book 8 among those being read. The third
 * doesn't reopen imp_2, which the library has as finished, and the last names no book.
 */
const rows = [
  { book: { id: 7 }, finished_at: '2026-03-01T00:00:00Z', percent: 100 },
  { book_id: '8', percent: 3 },
  { book_id: 'imp_2', percent: 3 },
  { percent: 3 },
];

test.each([
  ['imported books only', true, { readingBooks: 1, finishedBooks: 1, totalSeconds: 100, monthSeconds: 30 }],
  ['all books', false, { readingBooks: 2, finishedBooks: 2, totalSeconds: 107, monthSeconds: 35 }],
])('%s are counted, with their time of all days and of this month', async (_, localOnly, expected) => {
  const { session, device } = new ServiceConnection();
  const owner = session.localScope.userId!;
  // Time of a service book is kept under its bookId, "7", not under "srv_7". For March, 30 + 5 =
  // 35 seconds count: 5.9 is cut, the text "9" adds nothing and February is left out.
  await device.preferences.setAll({
    [`${totalPrefix(owner)}imp_1`]: 100,
    [`${dailyPrefix(owner)}imp_1`]: '{"2026-02-28":70,"2026-03-01":30}',
    [`${totalPrefix(owner)}7`]: 7,
    [`${dailyPrefix(owner)}7`]: '{"2026-03-07":5.9,"2026-03-08":"9"}',
    [`${totalPrefix('another')}imp_1`]: 1000,
  });
  const progressList = vi.fn(async () => ({ list: rows }) as JsonObject);
  const stats = new ReadingStats({
    localOnly,
    library: { books },
    session,
    progressList,
    preferences: device.preferences,
  });
  expect(await stats.overview()).toEqual(expected);
  expect(progressList).toHaveBeenCalledTimes(localOnly ? 0 : 1);
  // Without the service's progress, the time kept on the device must still add up.
  progressList.mockRejectedValue(new Error('offline'));
  expect((await stats.overview()).totalSeconds).toBe(expected.totalSeconds);
});

// The counts fit pages of 50 rows: 100 rows need no third, empty page, and 9000 stop at 2000 after
// 40 requests.
test.each([
  [120, 120, 3],
  [120, undefined, 3],
  [100, 100, 2],
  [9000, 9000, 40],
])('%i rows with a total of %s take %i requests', async (length, total, requests) => {
  const list = Array.from({ length }, () => ({}));
  const fetch = vi.fn(async ({ page, size }: { page: number; size: number }) => ({
    list: list.slice((page - 1) * size, page * size),
    total,
  }));
  expect(await readAllProgress(fetch)).toHaveLength(Math.min(length, 2000));
  expect(fetch).toHaveBeenCalledTimes(requests);
});
