import { expect, test, vi } from 'vitest';
import { afterNextFrame } from './frame_clock.ts';

test.each([
  ['drawn', true],
  ['hidden', false],
])('calls back once on a %s page, and never once it was taken back', (_, draws) => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (frame: () => void) => (draws ? setTimeout(frame, 16) : 0));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  const called = vi.fn();
  afterNextFrame(called);
  afterNextFrame(() => called('taken back'))();
  vi.advanceTimersByTime(draws ? 50 : 1000);
  expect(called.mock.calls).toEqual([[]]);
  vi.advanceTimersByTime(1000);
  expect(called).toHaveBeenCalledTimes(1);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});
