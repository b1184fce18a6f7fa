import { expect, test } from 'vitest';
import { rasterise } from '../../../skia/picture.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { epubOf, packageOf } from '../../book/testing/test_epub.ts';
import { TestReader, wait } from '../testing/reader_in_tests.ts';

setUpSkia();

/** All but four of them are too much for the memory that pictures may have. */
const count = 7;

test('the page on view has its picture, whatever was seen before', async () => {
  const picture = rasterise(1024, 4096, (canvas) => canvas.fill(0xff3366cc));
  const png = picture.encodePng();
  picture.dispose();
  const names = Array.from({ length: count }, (_, i) => `${i}.png`);
  const items = names.map((name) => `<item id="p${name}" href="${name}" media-type="image/png"/>`).join('');
  const body = names.map((name) => `<p><img src="${name}"/></p>`).join('');
  const reader = new TestReader();
  const { engine } = reader;
  engine.attachViewport({ width: 390, height: 844 }, 4);
  await reader.open(
    epubOf({
      'book.opf': packageOf(['a.xhtml'], { items }),
      'a.xhtml': `<html xmlns="http://www.w3.org/1999/xhtml"><body>${body}</body></html>`,
      ...Object.fromEntries(names.map((name) => [name, png])),
    }),
  );
  const shown = () => engine.currentSectionLayout!.blocks.map((block) => block.allPictures[0]!.image !== undefined);
  const cfis = new Set<string>();
  for (const page of [0, 1, 2, 3, 4, 5, 6, 5, 4, 3, 2, 1, 0]) {
    while (engine.pageIndex !== page) await engine[engine.pageIndex < page ? 'next' : 'prev']();
    for (let i = 0; i < 400 && !shown()[page]; i++) await wait(5);
    expect(shown()[page], `page ${page}`).toBe(true);
    expect(shown().filter(Boolean).length).toBeLessThanOrEqual(4);
    await reader.settle();
    cfis.add(engine.lastLocation!.cfi);
  }
  // Pages without text are places too.
  expect(cfis.size).toBe(count);
  await engine.goToCfi([...cfis][5]!);
  expect(engine.pageIndex).toBe(5);
  engine.dispose();
  await wait(100);
});
