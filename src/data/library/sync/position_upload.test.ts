/*
 * Drives a library against a local service on a fake clock. The tests compare the number of
 * progress requests in the service's log, the progress it knows afterwards and the position that
 * the library still holds as pending.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createService } from '../../../../service/create_service.ts';
import type { LocalService } from '../../../../service/local_service.ts';
import { Held, lost, unanswered } from '../../../../service/trouble.ts';
import type { LibraryController } from '../library_controller.ts';
import { knownTo, openServiceLibrary } from '../testing/library_in_tests.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

const path = '/api/app/v1/progress';
let service: LocalService;
let library: LibraryController;

// Opening and the first sync run on real time; the fake clock takes over before a test sets its
// first upload timer.
beforeEach(async () => {
  service = createService();
  library = await openServiceLibrary(service);
  await library.sync();
  vi.useFakeTimers();
});

afterEach(() => {
  library.dispose();
  vi.useRealTimers();
});

/**
 * The async form lets promises settle between timers, which the upload needs to get from a reply
 * to its next timer.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
const sent = () => service.log.filter((request) => request.path === path).length;

test('positions go out once reading has been quiet for 5 s', async () => {
  for (let page = 1; page <= 5; page++) {
    // Each new page restarts the 5 s timer, so steps of 4 s never let it run out. The fraction 1.7
    // is clamped to 1 and arrives as 100.
    await library.updateProgress('srv_101', `/6/${page}`, 1.7);
    await pass(4);
  }
  // The same position again is no news.
  await library.updateProgress('srv_101', '/6/5', 1);
  expect([sent(), library.pendingReadingPosition('101')]).toMatchObject([0, { cfi: '/6/5', fraction: 1 }]);
  // The repeat didn't restart the timer: 4 s since page 5 and 1.1 s more pass the mark.
  await pass(1.1);
  expect([sent(), library.pendingReadingPosition('101')]).toEqual([1, undefined]);
  expect(knownTo(service).progress).toEqual(['101 /6/5 100 false']);
});

test('what gets no reply goes out again every 5 s', async () => {
  service.disturb(path, lost);
  service.disturb(path, unanswered);
  await library.updateProgress('srv_101', '/6/4', 0.5);
  // The requests at 5 s and 10 s meet the two disturbances, so the position is still pending.
  await pass(10.1);
  expect([sent(), library.pendingReadingPosition('101')]).toMatchObject([2, { cfi: '/6/4' }]);
  await pass(60);
  expect([sent(), library.pendingReadingPosition('101')]).toEqual([3, undefined]);
});

test('a position that changes on its way goes out again', async () => {
  const held = new Held();
  service.disturb(path, held.trouble);
  await library.updateProgress('srv_101', '/6/4', 0.5);
  await pass(5.1);
  await held.arrived;
  await library.updateProgress('srv_101', '/6/9', 0.9);
  // The reply for /6/4 comes when /6/9 is already stored, so it must not clear the pending mark.
  held.release();
  await pass(10);
  expect(knownTo(service).progress).toEqual(['101 /6/9 90 false']);
  expect(library.pendingReadingPosition('101')).toBeUndefined();
});

test('a book unknown to the service holds up no other, and is left alone until its position changes', async () => {
  await library.updateProgress('srv_999', '/6/2', 0.1);
  await library.updateProgress('srv_101', '/6/4', 0.5);
  await pass(60);
  // One request for each book: the refused position isn't repeated within the 60 s.
  expect([sent(), knownTo(service).progress]).toEqual([2, ['101 /6/4 50 false']]);
  await library.updateProgress('srv_999', '/6/4', 0.2);
  await pass(60);
  expect(sent()).toBe(3);
});
