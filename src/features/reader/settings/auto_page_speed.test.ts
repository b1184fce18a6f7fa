/*
 * Pins down how a speed is matched to a stop of the track.
 */
import { expect, test } from 'vitest';
import { nearestAutoPageSpeedStop } from './auto_page_speed.ts';

test('a speed shows as its nearest stop, and as the slower one of two', () => {
  // 1.25 and 2.5 are ties; 0.1 and 9 lie beyond the end stops.
  expect([0.1, 1.25, 1.3, 2.5, 2.6, 9].map(nearestAutoPageSpeedStop)).toEqual([0.5, 1, 1.5, 2, 3, 3]);
});
