import { expect, test } from 'vitest';
import { pngOfSize } from '../../common/testing/png_of_size.ts';
import { boundedCoverImage, coverDecodeBound } from './bounded_cover_image.ts';
import { CoverAspectRatios } from './cover_aspect_ratios.ts';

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

test('a picture that would fill the memory is refused before it is decoded', async () => {
  await expect(boundedCoverImage(new Blob([pngOfSize(20_000, 20_000)]), 300)).rejects.toThrow('20000 × 20000');
});

test.each([
  [600, 840, 600 / 840],
  [10, 5000, 0.4],
  [5000, 10, 2.5],
  [0, 10, 0.7],
])('a cover of %d × %d gives its tile the shape %d', (width, height, ratio) => {
  const ratios = new CoverAspectRatios();
  ratios.measured('a', width, height);
  expect(ratios.of('a')).toBe(ratio);
});
