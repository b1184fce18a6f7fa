/*
 * Checks the pixel size PageRaster picks for an image and how long it keeps one. Both tests record
 * pictures of a single colour, and dispose them themselves, as clearing the raster frees only its
 * images.
 */
import { expect, test } from 'vitest';
import type { Size } from '../../common/geometry.ts';
import { Picture } from '../../skia/picture.ts';
import { setUpSkia } from '../../skia/testing/skia_in_tests.ts';
import { PageRaster } from './page_raster.ts';

setUpSkia();

const pictureOf = (size: Size, color = 0xff3366cc) => Picture.record(size, (canvas) => canvas.fill(color));

// 1200 × 1600 at 2 would be 7,680,000 pixels; the limit of 4,000,000 lowers the ratio to about
// 1.443. An empty size still gets one pixel each way.
test.each([
  [390, 844, 3, 1170, 2532],
  [1200, 1600, 2, 1732, 2309],
  [390, 844, 1.5, 585, 1266],
  [0, 0, 2, 1, 1],
])('%d × %d at a ratio of %d is %d × %d pixels', (width, height, dpr, toWidth, toHeight) => {
  const raster = new PageRaster();
  const picture = pictureOf({ width, height });
  expect(raster.imageFor('a', picture, { width, height }, dpr)).toMatchObject({ width: toWidth, height: toHeight });
  raster.clear();
  picture.dispose();
});

test('an image is made again for a new picture only, and the three used last are kept', () => {
  const size = { width: 10, height: 20 };
  const raster = new PageRaster();
  const pictures = [pictureOf(size), pictureOf(size, 0xffffffff)] as const;
  const image = (key: string, picture = pictures[0]) => raster.imageFor(key, picture, size, 1);

  const first = image('1');
  image('2');
  image('3');
  expect(image('1')).toBe(first);
  // The order is now 2, 3, 1, so this fourth key pushes out 2.
  image('4');
  expect(image('1')).toBe(first);
  const repainted = image('1', pictures[1]);
  expect(repainted.readPixels().subarray(0, 4)).toEqual(Uint8Array.of(255, 255, 255, 255));
  raster.clear();
  for (const picture of pictures) picture.dispose();
});
