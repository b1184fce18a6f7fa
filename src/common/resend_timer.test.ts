import { expect, onTestFinished, test, vi } from 'vitest';
import { ResendTimer } from './resend_timer.ts';

test('each key counts down by itself, is right after the app slept, and the ticks end with the last', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const timer = new ResendTimer();
  const told: string[] = [];
  timer.addListener(() => told.push(`${timer.remaining('old')} ${timer.remaining('new')}`));
  timer.start(60, 'old');
  vi.advanceTimersByTime(1500);
  timer.start(60, 'new');
  vi.setSystemTime(Date.now() + 58_000);
  vi.runAllTimers();
  expect(told).toEqual(['60 0', '59 0', '59 60', '0 2', '0 1', '0 0']);
});
