import { afterEach, expect, test, vi } from 'vitest';
import { type Color, contrastRatio } from '../../../common/color.ts';
import type { Rect } from '../../../common/geometry.ts';
import { Canvas } from '../../../skia/canvas.ts';
import { rasterise } from '../../../skia/picture.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { testBook } from '../../book/testing/test_book.ts';
import { ReaderSettings } from '../../settings/reader_settings.ts';
import { textFragmentsOf } from '../place/text_fragments.ts';
import { phone, TestReader, wait } from '../testing/reader_in_tests.ts';
import { paintFlow } from './paint_flow.ts';

setUpSkia();

let reader: TestReader;

afterEach(async () => {
  vi.restoreAllMocks();
  reader.engine.dispose();
  await wait(20);
});

async function show(body: string, settings: Partial<ReaderSettings> = {}): Promise<void> {
  reader = new TestReader();
  reader.engine.applySettings(new ReaderSettings({ ...settings, pageMode: 'scroll' }));
  await reader.open(testBook([body]));
}

function colorsIn({ left, top, right, bottom }: Rect): Color[] {
  const { engine } = reader;
  const image = rasterise(phone.width, phone.height, (canvas) => paintFlow(canvas, engine, phone, engine.scrollOffset));
  const pixels = new DataView(image.readPixels().slice().buffer);
  image.dispose();
  const colors: Color[] = [];
  for (let y = Math.ceil(top); y < Math.floor(bottom); y++) {
    for (let x = Math.ceil(left); x < Math.floor(right); x++)
      colors.push(pixels.getUint32((y * phone.width + x) * 4) >>> 8);
  }
  return colors;
}

test.each(['white', 'night'] as const)(
  'the line under the guide stays easy to read on %s pages',
  async (themeColor) => {
    await show(`<h1>${'MMM'}</h1>`, { themeColor });
    const { engine } = reader;
    for (const guideColor of ['pink', 'purple', 'blue', 'green', 'yellow'] as const) {
      engine.startAutoPage({ speed: 1, direction: 'vertical', guideColor });
      engine.autoPageGuide.value = engine.visibleFragments[0]!.rect;
      const colors = colorsIn(engine.autoPageGuide.value).toSorted((a, b) => contrastRatio(a, 0) - contrastRatio(b, 0));
      expect(colors).not.toContain(engine.paintSpec.pageColor & 0xffffff);
      expect(contrastRatio(colors[0]!, colors.at(-1)!), guideColor).toBeGreaterThan(4.5);
    }
  },
);

test('of a book that has closed not even the background is drawn: its picture may be gone', async () => {
  await show('<p>Text</p>', { background: 'paper' });
  const { engine } = reader;
  const isPlain = () => new Set(colorsIn({ left: 0, top: 400, right: phone.width, bottom: 500 })).size === 1;
  expect(isPlain()).toBe(false);
  engine.close();
  expect(isPlain()).toBe(true);
});

test('a mark in a table underlines its own cell only', async () => {
  await show('<table><tr><td>left</td><td>right</td></tr><tr><td>below</td><td>last</td></tr></table>');
  const { engine } = reader;
  const cells = textFragmentsOf(engine.visibleFragments).map(({ rect }) => rect);
  const before = cells.map(colorsIn);
  const hit = await engine.performHit({ x: cells[3]!.left + 5, y: cells[3]!.top + 15 }, 'word');
  engine.clearHitHighlight();
  engine.setAnnotationCfis([hit!.cfi!]);
  expect(cells.map((cell, i) => colorsIn(cell).join() !== before[i]!.join())).toEqual([false, false, false, true]);
});

test('of a long table only the rows on view are drawn', async () => {
  await show(`<table>${'<tr><td>a</td><td>b</td></tr>'.repeat(200)}</table>`);
  reader.engine.scrollTo(3000);
  const drawParagraph = vi.spyOn(Canvas.prototype, 'drawParagraph');
  colorsIn({ left: 0, top: 0, right: 0, bottom: 0 });
  const tops = drawParagraph.mock.calls.map(([, , y]) => y);
  const { height } = reader.engine.currentSectionLayout!.blocks[0]!.table!.rows[0]!;
  expect([Math.ceil(tops[0]! / height) === 0, Math.floor((phone.height - tops.at(-1)!) / height)]).toEqual([true, 0]);
});

test('a frame of a long chapter looks at little more than the paragraphs on view', async () => {
  await show('<p>Text</p>'.repeat(1000));
  const layout = reader.engine.currentSectionLayout!;
  while (!layout.complete) await reader.idle(10);
  let looks = 0;
  const blocks = new Proxy(layout.blocks, {
    get(all, key) {
      looks++;
      return Reflect.get(all, key) as unknown;
    },
  });
  vi.spyOn(layout, 'blocks', 'get').mockReturnValue(blocks);
  colorsIn({ left: 0, top: 0, right: 0, bottom: 0 });
  expect(looks).toBeGreaterThan(10);
  expect(looks).toBeLessThan(200);
});
