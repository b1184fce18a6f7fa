import { afterEach, expect, test, vi } from 'vitest';
import type { Size } from '../../../common/geometry.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { imageResourceLimits } from '../../layout/image_store.ts';
import { ReaderSettings, type ReaderSettingsFields } from '../../settings/reader_settings.ts';
import { pictureBook } from '../testing/picture_book.ts';
import { phone, tablet, TestReader, wait } from '../testing/reader_in_tests.ts';
import { picturesOf } from './visible_pictures.ts';

setUpSkia();

const limits = { ...imageResourceLimits };
afterEach(() => Object.assign(imageResourceLimits, limits));

const times = (count: number, each: (i: number) => string) => Array.from({ length: count }, (_, i) => each(i)).join('');
const plate: Size = { width: 300, height: 600 };
const roomForFour = { maxDecodedBytes: 4 * 4 * plate.width * plate.height, maxCachedSourceBytes: 0 };

/** Of the pictures on view, a page's and those within texts. */
function missingOnView({ visibleFragments }: TestReader['engine']): string[] {
  const plates = visibleFragments
    .filter(({ block }) => block.box.kind === 'image')
    .map(({ block }) => block.pictures[0]!);
  const inline = picturesOf(visibleFragments).map(({ block, picture }) => {
    return block.pictures.find(({ path }) => path === picture.path)!;
  });
  return [...plates, ...inline].filter(({ image }) => !image).map(({ path }) => path);
}

test('the page on view has its picture, whatever was seen before, and a turn reads no more than it brings', async () => {
  const count = 7;
  Object.assign(imageResourceLimits, roomForFour);
  const reader = new TestReader();
  const { engine } = reader;
  const plates = Array.from({ length: count }, () => plate);
  await reader.open(pictureBook([times(count, (i) => `<p><img src="${i}.png"/></p>`)], plates));
  const shown = () => engine.currentSectionLayout!.blocks.map((block) => block.image !== undefined);
  await vi.waitFor(() => expect(shown().filter(Boolean)).toHaveLength(4), 10_000);
  const reads = vi.spyOn(engine['_session']!.book.worker, 'bytesOf');
  const cfis = new Set<string>();
  for (const page of [0, 1, 2, 3, 4, 5, 6, 5, 4, 3, 2, 1, 0]) {
    reads.mockClear();
    while (engine.pageIndex !== page) await engine[engine.pageIndex < page ? 'next' : 'prev']();
    await vi.waitFor(() => expect(shown()[page], `page ${page}`).toBe(true), 10_000);
    await vi.waitFor(() => expect(shown().filter(Boolean)).toHaveLength(4), 10_000);
    await reader.settle();
    expect(reads.mock.calls.length).toBeLessThanOrEqual(1);
    cfis.add(engine.lastLocation!.cfi);
  }
  // Pages without text are places too.
  expect(cfis.size).toBe(count);
  await engine.goToCfi([...cfis][5]!);
  expect(engine.pageIndex).toBe(5);
  engine.dispose();
  await wait(100);
});

interface Case {
  readonly name: string;
  readonly view?: Size;
  readonly settings?: Partial<ReaderSettingsFields>;
  readonly chapters: readonly string[];
  /** How many there are, and how large. */
  readonly pictures: readonly [number, Size];
  readonly go?: (engine: TestReader['engine']) => unknown;
}

const cases: readonly Case[] = [
  {
    name: 'on the right page of a spread, which begins a chapter',
    view: tablet,
    chapters: [times(7, (i) => `<img src="${i}.png"/>`), '<img src="7.png"/>'],
    pictures: [8, plate],
    go: async (engine) => {
      for (let i = 0; i < 3; i++) await engine.next();
    },
  },
  {
    name: 'far down in a paragraph',
    chapters: [`<p>${times(16, (i) => `<img src="${i}.png" width="290"/> `)}</p>`],
    pictures: [16, { width: 300, height: 300 }],
    go: (engine) => engine.goToFraction(0.9),
  },
  {
    name: 'large ones shown small in a table, and large farther on',
    chapters: [
      `<table>${times(12, (i) => `<tr><td>${i} <img src="${i}.png" width="20"/></td></tr>`)}</table>` +
        times(12, (i) => `<img src="${i}.png"/>`),
    ],
    pictures: [12, plate],
  },
  {
    name: 'of short parts that each begin a page, while the text scrolls',
    settings: { pageMode: 'scroll' },
    chapters: [times(40, (i) => `<div style="page-break-before: always"><img src="${i}.png"/></div>`)],
    pictures: [40, { width: 300, height: 120 }],
    go: (engine) => engine.scrollTo(2500),
  },
  {
    name: 'while the text scrolls by itself',
    chapters: [times(12, (i) => `<img src="${i}.png"/>`)],
    pictures: [12, plate],
    go: (engine) => {
      engine.startAutoPage({ speed: 3, direction: 'vertical', guideColor: 'none' });
      engine.scrollTo(6 * plate.height);
    },
  },
  {
    name: 'lines one pixel high',
    chapters: [times(8, (i) => `<p>${i}</p><img src="0.png"/>`)],
    pictures: [1, { width: 300, height: 1 }],
  },
];

test.each(cases)('pictures come: $name', async ({ view = phone, settings = {}, chapters, pictures, go }) => {
  Object.assign(imageResourceLimits, roomForFour);
  const [count, size] = pictures;
  const reader = new TestReader();
  const { engine } = reader;
  engine.attachViewport(view, 1);
  engine.applySettings(new ReaderSettings({ pageMode: 'slide', ...settings }));
  await reader.open(
    pictureBook(
      chapters,
      Array.from({ length: count }, () => size),
    ),
  );
  // Until all room is taken.
  await wait(200);
  await go?.(engine);
  await reader.settle({ scrolled: true });
  await vi.waitFor(() => expect(missingOnView(engine)).toEqual([]), 10_000);
  engine.dispose();
  await wait(100);
});
