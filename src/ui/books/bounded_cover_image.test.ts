import { expect, test } from 'vitest';
import { coverDecodeBound } from './bounded_cover_image.ts';

test.each([
  [0, 100, 2, 0],
  [64, 64, 2, 128],
  [100, 143, 3, 512],
  [Infinity, 60, NaN, 128],
  [Infinity, Infinity, 1, 1024],
  [800, 900, 3, 1024],
])('a space of %d × %d at %d pixels is decoded for within %d', (width, height, ratio, bound) => {
  expect(coverDecodeBound(width, height, ratio)).toBe(bound);
});
