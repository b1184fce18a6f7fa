import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TapCounter } from './tap_counter.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

type Tap = readonly [time: number, x: number];

test.each<[string, readonly Tap[], readonly string[]]>([
  ['one tap', [[0, 10]], ['1 at 10']],
  [
    'two taps just near enough',
    [
      [0, 0],
      [379, 60],
    ],
    ['2 at 60'],
  ],
  [
    'a late tap starts anew',
    [
      [0, 0],
      [380, 0],
    ],
    ['1 at 0', '1 at 0'],
  ],
  [
    'a distant tap drops the one before it',
    [
      [0, 0],
      [100, 61],
    ],
    ['1 at 61'],
  ],
  [
    'three taps',
    [
      [0, 0],
      [200, 0],
      [400, 5],
    ],
    ['3 at 5'],
  ],
  [
    'a fourth tap drops the three before it',
    [
      [0, 0],
      [90, 0],
      [180, 0],
      [270, 0],
    ],
    ['1 at 0'],
  ],
])('%s', (_, taps, expected) => {
  const settled: string[] = [];
  const counter = new TapCounter(380, 60, (count, position) => settled.push(`${count} at ${position.x}`));
  let now = 0;
  for (const [time, x] of taps) {
    vi.advanceTimersByTime(time - now);
    now = time;
    counter.tap({ x, y: 0 }, time);
  }
  vi.advanceTimersByTime(380);
  expect(settled).toEqual(expected);
});

test('a cancelled tap counts for nothing', () => {
  const settled: number[] = [];
  const counter = new TapCounter(380, 60, (count) => settled.push(count));
  counter.tap({ x: 0, y: 0 }, 0);
  counter.cancel();
  counter.tap({ x: 0, y: 0 }, 100);
  vi.advanceTimersByTime(1000);
  expect(settled).toEqual([1]);
});
