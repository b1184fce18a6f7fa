/*
 * Runs startPlace on a made-up clock that starts at 0, so each case can say in milliseconds when a
 * pending position appears and when the service answers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ShelfBook } from '../../data/library/shelf_book.ts';
import { type PlaceSources, startPlace } from './start_place.ts';

afterEach(() => vi.useRealTimers());

/**
 * No clock reading reaches Infinity, so by default nothing is pending.
 */
const never = Infinity;

test.each([
  { name: 'a position that was asked for', asked: 'asked', pendingAt: 0, opens: ['asked', 0] },
  { name: 'the saved one of an imported book', imported: true, opens: ['saved', 0.1] },
  { name: 'one that the service has not got yet', pendingAt: 0, opens: ['pending', 0.2] },
  { name: 'also when it came while the service was asked', pendingAt: 50, opens: ['pending', 0.2] },
  { name: "the service's", opens: ['service', 0.375] },
  { name: 'the saved one when the service is slow', answerAt: 2100, opens: ['saved', 0.1] },
  { name: 'the saved one when the service fails', fails: true, opens: ['saved', 0.1] },
])('a book opens at $name', async ({ asked, imported = false, pendingAt = never, answerAt = 100, fails, opens }) => {
  vi.useFakeTimers({ now: 0 });
  const sources = {
    library: {
      localOnly: false,
      // Finding no newer copy makes startPlace use the book it was given.
      byId: () => undefined,
      pendingReadingPosition: () => (Date.now() >= pendingAt ? { cfi: 'pending', fraction: 0.2 } : undefined),
    },
    bookRepository: {
      async getProgress() {
        // With 100 the answer beats the 2000 ms limit; with 2100 it comes too late and the saved
        // place is used. A position pending from 50 is missed by the first look at 0 and found by
        // the second at 100.
        await new Promise((resolve) => setTimeout(resolve, answerAt));
        if (fails) throw new Error('offline');
        return { cfi: 'service', percent: 37.5 };
      },
    },
  } as unknown as PlaceSources;
  const place = startPlace(new ShelfBook({ bookId: '7', imported, cfi: 'saved', fraction: 0.1 }), asked, sources);
  await vi.runAllTimersAsync();
  // Relies on cfi standing before fraction in the returned object.
  expect(Object.values(await place)).toEqual(opens);
});
