/*
 * Runs the tracker under a fake clock on a fake device and compares the total with the map of days
 * that it stores. Each test builds its own session, device and tracker with setUp, lets time go by
 * with pass, and reads the result back through the tracker's static readers. No write is awaited
 * in between.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { appLifecycle } from '../../platform/app_lifecycle.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { atEveryStep } from '../../platform/testing/faults.ts';
import { bearer } from '../session/session_manager.ts';
import { ServiceConnection } from '../testing/service_connection.ts';
import { ReadingTimeTracker } from './reading_time_tracker.ts';

beforeEach(() => {
  // Seven seconds before local midnight: the first interval ends at 23:59:58, the second at
  // 00:00:03 on the next day.
  vi.useFakeTimers({ now: new Date(2025, 2, 7, 23, 59, 53) });
  return () => vi.useRealTimers();
});

function setUp(device = new FakeDevice(), readerBootstrap = true) {
  const { session, service, client } = new ServiceConnection({ device, readerBootstrap });
  return { device, session, service, client, tracker: new ReadingTimeTracker(session, device.preferences) };
}

const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);

function read({ preferences }: FakeDevice, bookKey: string, owner: string | undefined) {
  const days = Object.fromEntries(ReadingTimeTracker.readDaily(preferences, bookKey, owner));
  return [ReadingTimeTracker.readTotal(preferences, bookKey, owner), days];
}

test('each five seconds of an open book count, on the day on which they end', () => {
  const { device, session, tracker } = setUp();
  const owner = session.localScope.userId;
  tracker.start('imp_1');
  pass(3);
  // The same book again leaves the running interval alone. Were it begun anew at second 3, the
  // nine seconds that follow would complete one interval, not two. The last 2 of the 12 seconds
  // are lost.
  tracker.start('imp_1');
  pass(9);
  expect(read(device, 'imp_1', owner)).toEqual([10, { '2025-03-07': 5, '2025-03-08': 5 }]);
  tracker.stop();
  pass(60);
  tracker.start('imp_2');
  pass(5);
  expect(read(device.restart(), 'imp_1', owner)).toEqual([10, { '2025-03-07': 5, '2025-03-08': 5 }]);
  expect(read(device, 'imp_2', owner)[0]).toBe(5);
  expect(read(device, 'imp_2', undefined)).toEqual([0, {}]);
});

test('a paused book and a page out of sight count nothing', () => {
  const { device, session, tracker } = setUp();
  tracker.start('imp_1');
  pass(4);
  tracker.pause();
  pass(60);
  // A new interval begins here, so the 4 seconds before the pause don't join the 4 after it.
  tracker.resume();
  pass(4);
  expect(read(device, 'imp_1', session.localScope.userId)[0]).toBe(0);
  pass(1);
  appLifecycle.value = 'hidden';
  pass(60);
  appLifecycle.value = 'resumed';
  expect(read(device, 'imp_1', session.localScope.userId)[0]).toBe(5);
});

test('nothing is counted for nobody, or once the account has changed', async () => {
  const { device, session, service, client, tracker } = setUp(new FakeDevice(), false);
  // Without a reader start returns before it keeps the book, so it has to be called again after
  // restore.
  tracker.start('7');
  pass(10);
  expect(device.preferences.keys()).toEqual([]);

  await session.restore();
  const reader = session.localScope.userId!;
  expect(reader).toBe(session.scope.userId);
  tracker.start('7');
  pass(5);
  service.accounts.revoke(reader);
  const url = 'http://service.test/api/app/v1/dict-packs';
  await session.authenticatedSend(client, (token) => ({ method: 'GET', url, headers: bearer(token) })).catch(() => {});
  pass(10);
  tracker.resume();
  pass(10);
  expect(read(device, '7', reader)[0]).toBe(5);
});

test.each(['fail', 'stop'] as const)('after a "%s" of any write the total is that of the days', async (kind) => {
  await atEveryStep(kind, async (faults) => {
    const { device, session, tracker } = setUp(new FakeDevice(faults));
    const owner = session.localScope.userId;
    tracker.start('imp_1');
    pass(16);
    tracker.stop();
    const [total, days] = read(device.restart(), 'imp_1', owner) as [number, Record<string, number>];
    expect(Object.values(days).reduce((sum, seconds) => sum + seconds, 0)).toBe(total);
    // Sixteen seconds hold three whole intervals. A run with a fault may end with less, but total
    // and days are written in one setAll and so still agree.
    if (!faults.struck) expect(total).toBe(15);
  });
});
