/*
 * Paints pages made of hand-built fragments and checks the pixels that come out. Most tests go
 * through inkedRows, which rasterises a recorded picture and reduces it to bands of rows that
 * differ from the page's colour; the night test reads single red values instead. Layout is
 * bypassed, so every position follows from the numbers given to a fragment.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { rect } from '../../common/geometry.ts';
import { appFonts } from '../../skia/app_fonts.ts';
import { Paragraph } from '../../skia/paragraph.ts';
import { type Picture, rasterise } from '../../skia/picture.ts';
import type { RasterImage } from '../../skia/raster_image.ts';
import { setUpSkia } from '../../skia/testing/skia_in_tests.ts';
import type { BlockBox } from '../box/boxes.ts';
import { BlockLayout } from '../layout/block_layout.ts';
import type { PageFragment, PageLayout } from '../layout/page_layout.ts';
import { PaintSpec } from '../layout/paint_spec.ts';
import { TextMap } from '../layout/text_map.ts';
import { PagePainter } from './page_painter.ts';
import { SmallText } from './small_text.ts';

setUpSkia();
// Text is measured with real fonts, so they must be loaded before the first test builds a
// paragraph.
beforeAll(() => appFonts().load(appFonts().planLabel('A').files));

const size = { width: 200, height: 300 };
const spec = PaintSpec.fromTheme('white', 1);
const geometry = {
  pageSize: size,
  safeTop: 20,
  safeBottom: 0,
  insetTop: 50,
  insetBottom: 30,
  insetLeft: 20,
  insetRight: 20,
};
/**
 * Holds just the fields that painting reads; the cast hides that the rest are absent.
 */
const box = (kind: string, more: object = {}) => ({ kind, items: [], ...more }) as unknown as BlockBox;

function pageOf(...fragments: readonly PageFragment[]): PageLayout {
  // Painting doesn't read the anchors, so one dummy serves as start and end.
  const anchor = { section: 0, block: 0, offset: 0 };
  return { sectionIndex: 0, pageIndex: 0, fragments, start: anchor, end: anchor };
}

/** Black squares for letters would do too; what counts is that the lines are known: four of 20 px. */
function textBlock(): BlockLayout {
  const text = 'mmmm\nmmmm\nmmmm\nmmmm';
  const plan = appFonts().planLabel(text);
  const style = { families: plan.familiesFor(['serif'], false), size: 16, color: spec.textColor };
  const paragraph = new Paragraph(
    appFonts(),
    { align: 'start', direction: 'ltr', lineHeight: 20, text: style },
    [{ text, style }],
    160,
  );
  // Finding marks needs only the run's text length from the item, so node and raw offsets can be
  // left out.
  const item = { kind: 'text', text } as never;
  const textMap = new TextMap([{ start: 0, length: text.length, item }]);
  // The index 3 is the key under which the marks of this block are looked up.
  return new BlockLayout(box('paragraph'), 3, { height: 80, paragraph, textMap });
}

/** Which of the page's rows, in the given columns, show anything but the page's own colour. */
function inkedRows(picture: Picture, left = 0, right = size.width): [number, number][] {
  const image = rasterise(size.width, size.height, (canvas) => canvas.drawPicture(picture));
  const pixels = image.readPixels();
  image.dispose();
  picture.dispose();
  const bands: [number, number][] = [];
  for (let y = 0; y < size.height; y++) {
    const row = pixels.subarray((y * size.width + left) * 4, (y * size.width + right) * 4);
    // Four bytes make a pixel, and a difference of up to 8 in a channel still counts as the page's
    // colour.
    if (!row.some((value, i) => Math.abs(value - [250, 251, 254, 255][i % 4]!) > 8)) continue;
    const last = bands.at(-1);
    // A band that ended just at this row grows by one; otherwise a new one begins.
    if (last?.[1] === y) last[1]++;
    else bands.push([y, y + 1]);
  }
  return bands;
}

test('a fragment shows its own lines and marks, nothing of those on other pages', () => {
  const block = textBlock();
  // Lines 1 and 2 on this page: the paragraph begins above it.
  const fragment = { block, firstLine: 1, lastLine: 2, offset: { x: 20, y: 30 }, rect: rect(0, 50, 200, 40) };
  const paint = (marks?: [number, number]) =>
    new PagePainter(geometry).paint(
      pageOf(fragment),
      spec,
      marks && new Map([[3, [{ start: marks[0], end: marks[1] }]]]),
      '',
      undefined,
    );
  const plain = inkedRows(paint());
  expect(plain).toHaveLength(2);
  expect(plain[0]![0]).toBeGreaterThanOrEqual(50);
  expect(plain[1]![1]).toBeLessThanOrEqual(90);

  expect(inkedRows(paint([0, 4]))).toEqual(plain);
  const marked = inkedRows(paint([0, 7]));
  expect(marked).toHaveLength(3);
  expect(marked[1]![0]).toBeGreaterThan(plain[0]![1] - 1);
  block.dispose();
});

test('a picture that has not come shows its outline, and what it would show when there is room', () => {
  const image = (width: number, alt?: string) => {
    const place = { path: 'a.png', rect: rect(5, 0, width, 60), image: undefined };
    const block = new BlockLayout(box('image', { alt }), 0, { height: 60, pictures: [place] });
    return { block, firstLine: 0, lastLine: 0, offset: { x: 20, y: 100 }, rect: rect(0, 100, 200, 60) };
  };
  // The picture's sides are at x 25 and 125. Columns 27 to 120 lie between them, so only the top
  // and bottom strokes and the words count.
  const inside = (fragment: PageFragment) =>
    inkedRows(new PagePainter(geometry).paint(pageOf(fragment), spec, undefined, '', undefined), 27, 30 + 90);
  // A stroke of 1 px centred on y 100 covers half of row 99 and half of row 100; the lower one
  // does the same at 160.
  const outline = [
    [99, 101],
    [159, 161],
  ];
  expect(inside(image(100))).toEqual(outline);
  expect(inside(image(100, '  '))).toEqual(outline);
  expect(inside(image(100, 'A cat'))).toHaveLength(3);
  // Text too long for the box must be cut short of the outline: words touching a stroke would
  // merge with its band and change the first or last one.
  const long = inside(image(100, 'A cat on a mat and more that is to be seen '.repeat(3)));
  expect([long[0], long.at(-1)]).toEqual(outline);
});

test('at night black lines on no ground get a light one; other pictures and themes stay as they are', () => {
  // Only the left half is painted; the right half stays transparent and lets the ground through.
  const drawing = rasterise(40, 40, (canvas) => canvas.drawRect(rect(0, 0, 20, 40), 0xff000000));
  const photograph = rasterise(40, 40, (canvas) => canvas.fill(0xff203040));
  const paint = (theme: 'night' | 'white', image: RasterImage) => {
    // The fractions put the picture's edges inside pixels, at 20.3 and 60.7, where a ground that
    // is too large would show.
    const place = { path: 'a.png', rect: rect(0, 0, 40.4, 40.4), image };
    const block = new BlockLayout(box('image'), 0, { height: 41, pictures: [place] });
    const fragment = { block, firstLine: 0, lastLine: 0, offset: { x: 20.3, y: 100.3 }, rect: rect(0, 100, 200, 41) };
    const page = new PagePainter(geometry).paint(pageOf(fragment), PaintSpec.fromTheme(theme, 1), undefined, '', '');
    const pixels = rasterise(size.width, size.height, (canvas) => canvas.drawPicture(page));
    page.dispose();
    const values = pixels.readPixels();
    pixels.dispose();
    return { values, red: (x: number, y: number) => values[(y * size.width + x) * 4]! };
  };
  const night = paint('night', drawing);
  // x 30 is in the black half, x 50 in the transparent one and x 70 on the page beside the
  // picture, whose red at night is 11.
  expect([night.red(30, 120), night.red(50, 120) > 200, night.red(70, 120)]).toEqual([0, true, 11]);
  expect(paint('white', drawing).red(50, 120)).toBe(250);
  // Every fourth byte is red. Only the page's 0x0b and the photograph's 0x20 may occur; a third
  // value would be ground showing around the edge.
  const reds = new Set(paint('night', photograph).values.filter((_, i) => i % 4 === 0));
  expect([...reds].sort()).toEqual([0x0b, 0x20]);
  drawing.dispose();
  photograph.dispose();
});

test('a rule has equal margins', () => {
  const block = new BlockLayout(box('rule'), 0, { height: 1 });
  const fragment = { block, firstLine: 0, lastLine: 0, offset: { x: 30, y: 100 }, rect: rect(0, 100, 200, 1) };
  const paint = () => new PagePainter(geometry).paint(pageOf(fragment), spec, undefined, '', undefined);
  // The line runs from x 30 to 200 - 30 = 170, and its centre at y 100.5 makes it fill row 100
  // exactly.
  expect(inkedRows(paint(), 30, 170)).toEqual([[100, 101]]);
  expect([...inkedRows(paint(), 0, 30), ...inkedRows(paint(), 170)]).toEqual([]);
});

test.each([
  // Between status bar and text; in the status bar's height; at the very edge.
  [{ safeTop: 20, insetTop: 50 }, 28, 42],
  [{ safeTop: 40, insetTop: 50 }, 13, 27],
  [{ safeTop: 0, insetTop: 10 }, 2, 16],
])('the header goes where there is room for it: %o', (insets, top, bottom) => {
  const painter = new PagePainter({ ...geometry, ...insets });
  const [band, ...more] = inkedRows(painter.paint(pageOf(), spec, undefined, '', 'Chapter one'));
  expect(more).toEqual([]);
  expect(band![0]).toBeGreaterThanOrEqual(top);
  expect(band![1]).toBeLessThanOrEqual(bottom);
});

test('a header waits for its letters instead of showing boxes', async () => {
  let painter!: PagePainter;
  const cameOnce = new Promise<void>((resolve) => {
    // The executor runs at once, so the painter is set before the first paint.
    painter = new PagePainter(geometry, new SmallText('ko', resolve));
  });
  const paint = () => painter.paint(pageOf(), spec, undefined, '', '첫 번째 장');
  // This paint has to come before the wait, as nothing else in the test asks for Korean letters.
  expect(inkedRows(paint())).toEqual([]);
  await cameOnce;
  expect(inkedRows(paint())).toHaveLength(1);
});

test('a header whose letters are there plans its fonts once', () => {
  // The spy counts calls but still lets the real method run, so the layout gets its fonts.
  const planLabel = vi.spyOn(appFonts(), 'planLabel');
  new SmallText().layOut('One', { size: 10, color: spec.textColor, align: 'left', maxLines: 1 }, 100)!.dispose();
  expect(planLabel).toHaveBeenCalledOnce();
  planLabel.mockRestore();
});
