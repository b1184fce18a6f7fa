/*
 * Checks the curl by rules that must hold for a whole sweep of fingers on and off the page, and by
 * single cases with values worked out by hand.
 */
import { expect, test } from 'vitest';
import type { Offset } from '../../../common/geometry.ts';
import { CurlGeometry, curlRadius } from './curl_geometry.ts';

const page = { width: 390, height: 844 };

/**
 * The shoelace formula; the absolute value makes the direction of the outline irrelevant.
 */
function area(points: readonly Offset[]): number {
  const doubled = points.reduce((sum, a, i) => {
    const b = points[(i + 1) % points.length]!;
    return sum + a.x * b.y - b.x * a.y;
  }, 0);
  return Math.abs(doubled) / 2;
}

/** Fingers all over and beyond the page, for drags that began at several heights. */
function* fingers(): Generator<{ finger: Offset; start: Offset }> {
  for (const startY of [0, 120, 422, 844]) {
    for (const x of [-390, -200, 0, 150, 300, 389]) {
      for (const y of [-50, 0, 300, 844]) yield { finger: { x, y }, start: { x: 380, y: startY } };
    }
  }
}

test('the corner is seen under the finger, and the strips cover the page once', () => {
  for (const { finger, start } of fingers()) {
    const curl = CurlGeometry.drag(finger, page, start);
    const seen = curl.transform(curl.corner);
    // The corner lies (distance + π · radius) / 2 past the fold, so turning it over moves it back
    // by exactly the distance to the finger. This needs a radius of at most distance / π.
    expect(Math.hypot(seen.x - finger.x, seen.y - finger.y)).toBeLessThan(1e-6);

    const strips = curl.surfaceStrips;
    // Slices 0 to 48 make at most 49 cuts, and the last cut at the farthest point makes 50.
    expect(strips.length).toBeLessThanOrEqual(50);
    expect(strips.reduce((sum, strip) => sum + area(strip.points), 0)).toBeCloseTo(390 * 844, 3);
  }
});

test('the leaf of a spread stays bound along the whole spine', () => {
  for (const { finger, start } of fingers()) {
    const leaf = CurlGeometry.spreadDrag(finger, page, start.y);
    for (const y of [0, 400, 844]) {
      const bound = leaf.transform({ x: 0, y });
      expect(Math.hypot(bound.x, bound.y - y)).toBeLessThan(1e-3);
    }
  }
});

test('the bend is limited by the width, the turn and the distance to the finger', () => {
  // Unturned, 0.13 · 400 + 0.03 · 400 = 64; fully turned, only 0.03 · 400 = 12 is left.
  expect(curlRadius(400, 0)).toBe(64);
  expect(curlRadius(400, 1)).toBe(12);
  const near = CurlGeometry.fromCornerFinger(false, { x: 390, y: 400 }, { x: 360, y: 400 }, page);
  // The finger is 30 away, and 30 / π is far below the roughly 60 that the width would allow.
  expect(near.radius).toBeCloseTo(30 / Math.PI);
});

test('the corner follows the finger up and down only as far as the finger has come', () => {
  const curl = CurlGeometry.drag({ x: 290, y: 100 }, page, { x: 380, y: 800 });
  // The finger has come 100, so the corner may stray 45 from its height: 800 is clamped to 100 +
  // 45.
  expect(curl.corner).toEqual({ x: 390, y: 145 });
});

test('a page whose corner was not carried away lies flat', () => {
  const flat = [
    CurlGeometry.drag({ x: 400, y: 300 }, page, { x: 380, y: 800 }),
    CurlGeometry.spreadDrag({ x: 390, y: 300 }, page, 800),
  ];
  for (const curl of flat) {
    expect(curl).toMatchObject({ degenerate: true, normal: { x: 1, y: 0 }, corner: { x: 390, y: 300 }, travel: 0 });
    expect(curl.surfaceStrips).toHaveLength(1);
    expect(curl.transform({ x: 389, y: 7 })).toEqual({ x: 389, y: 7 });
  }
});

test('a page that comes back counts its progress from the far side', () => {
  const curl = CurlGeometry.fromCornerFinger(true, { x: 390, y: 400 }, { x: 195, y: 400 }, page);
  // The corner is 195 from the finger, out of a full way of 2 · 390.
  expect(curl.travel).toBe(0.25);
  expect(curl.progress).toBe(0.75);
});
