/*
 * Drives a HighlightLayer with fake timers, so that the end of a flash can be checked to the
 * millisecond. A listener counts notifications, and the tests compare that count with the
 * rectangles still shown.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { rect } from '../../common/geometry.ts';
import { HighlightLayer } from './highlight_layer.ts';

const word = rect(10, 10, 40, 20);
const sentence = rect(0, 10, 300, 20);

let layer: HighlightLayer;
let notified: number;

beforeEach(() => {
  vi.useFakeTimers();
  layer = new HighlightLayer();
  notified = 0;
  layer.addListener(() => notified++);
});
afterEach(() => vi.useRealTimers());

test('a flash ends by itself and leaves the hit', () => {
  layer.showHit([word]);
  layer.flashSentence([sentence]);
  vi.advanceTimersByTime(1499);
  expect(layer).toMatchObject({ hitRects: [word], flashRects: [sentence], flashKind: 'sentence' });
  vi.advanceTimersByTime(1);
  expect(layer).toMatchObject({ hitRects: [word], flashRects: [], flashKind: undefined });
  // One each for the hit, the start of the flash and its end.
  expect(notified).toBe(3);
});

test('a second flash shows for its whole time', () => {
  layer.flashSearch([word]);
  vi.advanceTimersByTime(1000);
  layer.flashSearch([sentence]);
  // This is 2999 ms after the first flash began. Had its timer been left running, it would have
  // emptied the rectangles at 2000.
  vi.advanceTimersByTime(1999);
  expect(layer.flashRects).toEqual([sentence]);
  vi.advanceTimersByTime(1);
  expect(layer.flashRects).toEqual([]);
});

test('clearing tells only of what was there, and no flash outlives it', () => {
  layer.clearHit();
  expect(notified).toBe(0);
  layer.flashSearch([word]);
  layer.clearAll();
  expect(layer.flashRects).toEqual([]);
  vi.advanceTimersByTime(5000);
  // The flash and clearAll make two; a timer still running would add a third within these 5000 ms.
  expect(notified).toBe(2);
});
