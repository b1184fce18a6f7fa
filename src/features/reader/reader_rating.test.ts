/*
 * Exercises `ReaderRating` against test services, from the prompt on the way out to the rating
 * sent. `readOn` prepares a book at 40 % and a `leave` helper that answers the prompt, and each
 * test then checks whether the route closed, what was told and what was kept.
 */
import { expect, test, vi } from 'vitest';
import { lost } from '../../../service/trouble.ts';
import { signUp, startServices } from '../../app/testing/app_in_tests.ts';
import { FakeViewContext } from '../../app/testing/fake_view_context.ts';
import type { ReaderEngine } from '../../engine/reader/reader_engine.ts';
import { OpenReading } from './open_reading.ts';
import { ReaderRating } from './reader_rating.ts';
import { ReadingOwner } from './reading_owner.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

/** An account's reader who has just reached 40 % of a catalogue book; the service doesn't know yet. */
async function readOn() {
  const { scope, service } = await startServices('catalog');
  await signUp(scope);
  const { library, bookRepository } = scope;
  const entry = await library.ensureDownloaded(await bookRepository.getBook('102'));
  await library.updateProgress(entry.id, 'epubcfi(/6/2!/4/2)', 0.4);
  const context = new FakeViewContext('english', scope);
  const close = vi.spyOn(context.route, 'close');
  const toast = vi.fn();
  const owner = new ReadingOwner(scope.session);
  // The empty object stands in for an engine, so a path that called one of its methods would fail
  // here.
  const reading = new OpenReading({} as ReaderEngine, entry.toShelfBook(), library, owner, context, toast);
  const rating = new ReaderRating(context, reading, { fraction: 0.4 }, scope.promptStore);
  const leave = async (answer: string | undefined) => {
    // Two exits at once, like a double press: the first sets `_isExiting` before it awaits
    // anything, so the second returns without another prompt or close.
    const exits = [rating.exit(), rating.exit()];
    (await context.layer('rating-prompt')).close(answer);
    await Promise.all(exits);
  };
  return { scope, service, rating, leave, close, toast };
}

test('a rating given on the way out is sent and keeps the book open; the next exit asks nothing', async () => {
  const { scope, rating, leave, close, toast } = await readOn();
  await leave('good');
  expect([close.mock.calls, toast.mock.calls, rating.mine]).toEqual([[], [], 'good']);
  expect((await scope.bookRepository.getBook('102')).my.rating).toBe('good');
  await rating.exit();
  expect(close).toHaveBeenCalledOnce();
});

test('"later" leaves the book, also when the device is full', async () => {
  const { scope, leave, close } = await readOn();
  // Saving the mark fails, yet '102' must still count as prompted in memory.
  vi.spyOn(scope.preferences, 'set').mockRejectedValue(new Error('full'));
  await leave(undefined);
  expect([close.mock.calls.length, scope.promptStore.ratingPrompted.has('102')]).toEqual([1, true]);
});

test('a rating that is lost is told, and the way out stays open', async () => {
  const { service, rating, leave, close, toast } = await readOn();
  service.disturb('/api/app/v1/books/102/rating', lost);
  await leave('poor');
  expect([toast.mock.calls, rating.mine]).toEqual([[["Couldn't submit your rating. Try again later."]], undefined]);
  // `mine` is still undefined, but the prompt was marked as shown, so this exit closes without
  // asking.
  await rating.exit();
  expect(close).toHaveBeenCalledOnce();
});
