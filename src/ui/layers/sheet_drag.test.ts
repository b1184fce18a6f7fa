/*
 * Pins down which stop a release leads to, given its height and its speed in pixels a millisecond,
 * where positive means downwards.
 */
import { expect, test } from 'vitest';
import { restingStop } from './sheet_drag.ts';

test.each([
  ['let go near a stop', 520, 0, 500],
  ['let go near the bottom', 200, 0, 0],
  ['thrown down from the top', 780, 0.9, 500],
  ['thrown down below the lowest stop', 480, 0.9, 0],
  ['thrown up', 510, -0.9, 800],
  ['thrown up at the top', 800, -0.9, 800],
])('a sheet %s rests there or goes on', (_, height, speed, stop) => {
  expect(restingStop([0, 500, 800], height, speed)).toBe(stop);
});
