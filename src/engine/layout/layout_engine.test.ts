import { readFileSync } from 'node:fs';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { pngOfSize } from '../../common/testing/png_of_size.ts';
import { appFonts } from '../../skia/app_fonts.ts';
import { FontBook } from '../../skia/font_book.ts';
import { Paragraph } from '../../skia/paragraph.ts';
import { dropFonts, setUpSkia } from '../../skia/testing/skia_in_tests.ts';
import { BookDocument } from '../book/book_document.ts';
import type { SectionModel } from '../book/section_model.ts';
import { testBook } from '../book/testing/test_book.ts';
import { ReaderSettings } from '../settings/reader_settings.ts';
import { FontRegistry } from './font_registry.ts';
import { ImageStore } from './image_store.ts';
import { LayoutEngine } from './layout_engine.ts';
import { LayoutScheduler } from './layout_scheduler.ts';
import { LayoutSpec } from './layout_spec.ts';
import { PaintSpec } from './paint_spec.ts';
import { SectionLayouter } from './section_layouter.ts';

setUpSkia();
beforeAll(() => appFonts().load(appFonts().planLabel('A').files));

const words = 'a few words that fill some lines of the page '.repeat(8);
const book = BookDocument.open(testBook([`<p>${words}</p>`.repeat(30), `<p><img src="a.png"/><img src="b.png"/></p>`]));
const [text, illustrated] = [book.section(0), book.section(1)] as [SectionModel, SectionModel];
const specOf = (fontSize: number) =>
  LayoutSpec.fromSettings(new ReaderSettings({ fontSize }), { width: 390, height: 844 }, book.info);
const until = { section: 0, block: 0, offset: 0 };

let frame: (() => void) | undefined;
let time: number;
let engine: LayoutEngine;
let images: ImageStore;
let scheduler: LayoutScheduler;
beforeEach(() => {
  time = 0;
  frame = undefined;
  images = new ImageStore(
    async () => undefined,
    async () => pngOfSize(300, 600),
  );
  // Each look at the clock takes a millisecond, so that steps end at known places.
  scheduler = new LayoutScheduler(
    (callback) => (frame = callback),
    () => time++,
  );
  engine = new LayoutEngine(new FontRegistry(), images, PaintSpec.fromTheme('white', 1), scheduler);
});

function runFrames(): void {
  while (frame) {
    const callback = frame;
    frame = undefined;
    callback();
  }
}

test('the page that the reader waits for is there at once, without a promise between', () => {
  void engine.ensureLaidOut(0, text, specOf(18), 'urgent');
  expect(engine.layoutOf(0)?.complete).toBe(true);
  engine.invalidateAll();
});

test('the rest of a section waits for the frame that shows the wanted page', () => {
  void engine.ensureLaidOut(0, text, specOf(18), 'urgent', { until });
  expect(engine.layoutOf(0)?.pages.length).toBe(1);
  runFrames();
  expect(engine.layoutOf(0)?.complete).toBe(true);
  engine.invalidateAll();
});

test('a section that was to be ready some time is laid out at once when the reader goes there', () => {
  void engine.ensureLaidOut(0, text, specOf(18), 'normal');
  expect(engine.layoutOf(0)?.complete).toBe(false);
  void engine.ensureLaidOut(0, text, specOf(18), 'urgent');
  expect(engine.layoutOf(0)?.complete).toBe(true);
  engine.invalidateAll();
});

test('two callers share a layout; the one who waits for a page gets it before the section ends', async () => {
  const completed: number[] = [];
  engine.onSectionComplete = (section) => completed.push(section);
  const page = engine.ensureLaidOut(0, text, specOf(18), 'normal', { until });
  const section = engine.ensureLaidOut(0, text, specOf(18), 'normal');
  frame!();
  const layout = await page;
  expect(layout.complete).toBe(false);
  expect(layout.flowHeight).toBeGreaterThan(800);
  runFrames();
  expect(await section).toBe(layout);
  expect([layout.complete, layout.blocks.length, completed]).toEqual([true, 30, [0]]);
  engine.invalidateAll();
});

test('another font size overtakes a layout in progress, whose callers are not left waiting', async () => {
  const old = engine.ensureLaidOut(0, text, specOf(18), 'normal');
  frame!();
  const next = engine.ensureLaidOut(0, text, specOf(24), 'normal');
  expect((await old).complete).toBe(false);
  runFrames();
  expect(engine.layoutOf(0)).toBe(await next);
  expect((await next).spec.fontSize).toBe(24);
  engine.invalidateAll();
});

test('a section whose preparation fails says so, and can be tried again, also while it still fails', async () => {
  vi.spyOn(images, 'sizeOf').mockRejectedValue(new Error('unreadable'));
  await expect(engine.ensureLaidOut(1, illustrated, specOf(18), 'urgent')).rejects.toThrow('unreadable');
  expect(engine.layoutOf(1)).toBeUndefined();
  const overtaken = engine.ensureLaidOut(1, illustrated, specOf(18), 'urgent');
  vi.restoreAllMocks();
  const next = engine.ensureLaidOut(1, illustrated, specOf(24), 'urgent');
  await overtaken;
  expect((await next).pages).toHaveLength(2);
  expect(engine.layoutOf(1)).toBe(await next);
  engine.invalidateAll();
});

test('a chapter that is left while its pages are counted has as many as when it is read', async () => {
  const left = engine.ensureLaidOut(1, illustrated, specOf(18), 'urgent');
  const aside = engine.layOutAside(illustrated, specOf(18));
  engine.evict(1);
  await left;
  while (!frame) await new Promise((resolve) => setTimeout(resolve));
  runFrames();
  const counted = (await aside)!;
  expect(counted.pages).toHaveLength(2);
  counted.dispose();
});

test('without any font a section fails; a rarer one is done without, once the others are there', async () => {
  const model = BookDocument.open(testBook(['<p>Latin letters, 中文</p>'])).section(0);
  let isOffline = true;
  const fonts = new FontBook(async (file) => {
    if (isOffline || file.includes('_sc_')) throw new Error('offline');
    await new Promise((resolve) => setTimeout(resolve, 5));
    return readFileSync(`assets/fonts/${file}`);
  });
  engine = new LayoutEngine(new FontRegistry(fonts), images, PaintSpec.fromTheme('white', 1), scheduler);
  await expect(engine.ensureLaidOut(0, model, specOf(18), 'urgent')).rejects.toThrow('offline');
  isOffline = false;
  await engine.ensureLaidOut(0, model, specOf(18), 'urgent');
  expect(['Latin', '中文'].map((text) => fonts.missingOf(fonts.planLabel(text)).length)).toEqual([0, 1]);
  engine.invalidateAll();
  dropFonts(fonts);
});

test('dropping everything ends the waiting of all, also of those who lay out aside', async () => {
  const shown = engine.ensureLaidOut(0, text, specOf(18), 'normal');
  const aside = engine.layOutAside(text, specOf(18));
  await Promise.resolve();
  const stillPreparing = engine.layOutAside(illustrated, specOf(18));
  engine.invalidateAll();
  expect((await shown).complete).toBe(false);
  expect([await aside, await stillPreparing]).toEqual([undefined, undefined]);
});

test('a long table leaves room for frames, takes the colours that came meanwhile, and can be given up', async () => {
  const model = BookDocument.open(testBook([`<table>${'<tr><td>a</td><td>b</td></tr>'.repeat(40)}</table>`])).section(
    0,
  );
  const laidOut = engine.ensureLaidOut(0, model, specOf(18), 'normal');
  const repaintBlock = vi.spyOn(SectionLayouter.prototype, 'repaintBlock');
  // Its rows are measured by now, and some of them set.
  for (let i = 0; i < 9; i++) frame!();
  expect(engine.layoutOf(0)!.blocks).toEqual([]);
  engine.paintSpec = PaintSpec.fromTheme('night', 1);
  runFrames();
  const [table] = (await laidOut).blocks;
  expect(table!.table!.rows).toHaveLength(40);
  expect(repaintBlock.mock.calls[0]![0]).toBe(table);
  repaintBlock.mockRestore();

  void engine.ensureLaidOut(0, model, specOf(20), 'normal');
  for (let i = 0; i < 9; i++) frame!();
  engine.invalidateAll();
});

test.each([
  ['a place', { section: 0, block: 290, offset: 0 }],
  ['a page', 125],
  ['the end', undefined],
])('on the way to %s far into a chapter few paragraphs are set, and the pages are the same', async (_, goal) => {
  const model = BookDocument.open(testBook([`<p>${words}</p>`.repeat(300)])).section(0);
  const handle = vi.spyOn(Paragraph.prototype, 'handle', 'get');
  const layOut = async (priority: 'urgent' | 'normal') => {
    handle.mockClear();
    const laidOut = engine.ensureLaidOut(0, model, specOf(18), priority, { until: goal });
    runFrames();
    const starts = (await laidOut).pages.map(({ start }) => start);
    engine.invalidateAll();
    return { starts, set: new Set(handle.mock.contexts).size };
  };
  const [awaited, unhurried] = [await layOut('urgent'), await layOut('normal')];
  handle.mockRestore();
  expect(awaited.starts).toEqual(unhurried.starts);
  expect(awaited.set).toBeLessThan(unhurried.set / 3);
});
