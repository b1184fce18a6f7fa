/*
 * Paints turns into small images and checks single pixels of their middle row. Two pages with
 * differently coloured halves are made once and shared by the tests, which drive a real controller
 * by a hand-fed clock to a chosen share of its time. Many shares are written as 1 - r ** (1 / 3),
 * which undoes the cubic easing: the turn has then gone 1 - r of its way.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Size } from '../../../common/geometry.ts';
import { Picture, rasterise } from '../../../skia/picture.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import type { PageMode } from '../../settings/reader_options.ts';
import { type TurnPage, paintTurn } from './paint_turn.ts';
import { TurnController, type TurnDirection } from './turn_controller.ts';

setUpSkia();

const size = { width: 200, height: 300 };
const paper = 0xffe0f0ff;
let current: TurnPage;
let target: TurnPage;

beforeAll(() => {
  // Halves of different colours, so that a page in the wrong place or the wrong way round shows.
  const pageOf = (left: number, right: number) => {
    const draw = (canvas: Parameters<Parameters<typeof Picture.record>[1]>[0]) => {
      canvas.drawRect({ left: 0, top: 0, right: 100, bottom: 300 }, left);
      canvas.drawRect({ left: 100, top: 0, right: 200, bottom: 300 }, right);
    };
    return { picture: Picture.record(size, draw), image: rasterise(size.width, size.height, draw) };
  };
  current = pageOf(0xffff0000, 0xff00ff00);
  target = pageOf(0xff0000ff, 0xff808080);
});

afterAll(() => {
  for (const { picture, image } of [current, target]) {
    (picture as Picture).dispose();
    image!.dispose();
  }
});

interface Turn {
  readonly mode: PageMode;
  readonly direction: TurnDirection;
  readonly rtl?: boolean;
  readonly spread?: boolean;
}

/** The colour at each x of a row, when the turn has gone so far of its time. */
function rowAt(share: number, { mode, direction, rtl = false, spread = false }: Turn, pages = [current, target]) {
  let frame: ((time: number) => void) | undefined;
  // Keeps just the latest callback, so the test alone decides when a frame comes and what time it
  // bears.
  const clock = { request: (callback: typeof frame) => ((frame = callback), 1), cancel: () => (frame = undefined) };
  const turn = new TurnController(mode, rtl, clock);
  turn.pageWidth = size.width;
  turn.pageHeight = size.height;
  turn.spineX = 100;
  turn.spreadLeafWidth = spread ? 100 : 0;
  void turn.animateTurn(direction);
  if (share > 0) {
    // FrameAnimation dates its start one frame before the first time it is given. A first time of
    // 0, then the share of the duration less one frame, therefore leaves `share` of the time
    // elapsed.
    frame!(0);
    const duration = { simulation: 380, cover: 280, slide: 260, scroll: 260 }[mode];
    frame!(share * duration - 1000 / 60);
  }
  const pixels = pixelsOf(size, (canvas) => paintTurn(canvas, turn, pages[0]!, pages[1]!, size, paper));
  turn.dispose();
  // Four bytes a pixel on row 150, halfway down: x = 2 starts at byte (150 × 200 + 2) × 4 =
  // 120008.
  return (x: number) => [...pixels.subarray((150 * size.width + x) * 4, (150 * size.width + x) * 4 + 4)];
}

function pixelsOf({ width, height }: Size, draw: Parameters<typeof rasterise>[2]): Uint8Array {
  const image = rasterise(width, height, draw);
  const pixels = image.readPixels();
  image.dispose();
  return pixels;
}

const [red, green, blue, grey] = [
  [255, 0, 0, 255],
  [0, 255, 0, 255],
  [0, 0, 255, 255],
  [128, 128, 128, 255],
];

const styles = (['next', 'prev'] as const).flatMap((direction) =>
  [false, true].flatMap((rtl): Turn[] => [
    { mode: 'simulation', direction, rtl },
    { mode: 'simulation', direction, rtl, spread: true },
    { mode: 'cover', direction, rtl },
    { mode: 'slide', direction, rtl },
  ]),
);

test.each(styles)('a turn begins with the page that showed and ends with the new one: %o', (turn) => {
  const first = rowAt(0, turn);
  expect([first(2), first(197)]).toEqual([red, green]);
  // So close to the end the eased value rounds to 1 and the pages are in their last places, yet
  // the animation still runs. A share of 1 would end it and put the controller back to idle.
  const last = rowAt(0.999999, turn);
  for (const [x, color] of [
    [2, blue],
    [197, grey],
  ] as const) {
    last(x).forEach((value, i) => expect(Math.abs(value - color![i]!)).toBeLessThanOrEqual(2));
  }
});

test('a bent page shows the paper from behind, with its print faintly through it', () => {
  // The finger is a quarter from the left edge, straight across: the fold has passed the middle.
  const at = rowAt(1 - 0.6 ** (1 / 3), { mode: 'simulation', direction: 'next' });
  expect(at(5)).toEqual(red);
  expect(at(197)[2]).toBeLessThan(140);
  const behind = at(60);
  // The paper's colour counts twice here, as in the painter: 224 × 224 / 255 is about 197 for red.
  // With 18 percent of green print over it, red comes to about 161 and green to about 231.
  const paperBehind = [0xe0, 0xf0, 0xff].map((channel) => (channel * channel) / 255);
  // The green half lies there now.
  [0, 255, 0].forEach((print, i) => {
    expect(Math.abs(behind[i]! - (0.82 * paperBehind[i]! + 0.18 * print))).toBeLessThan(4);
  });
});

test('the leaf of a spread has the next page on its back', () => {
  // The leaf has gone 0.7 of its way, so the left half of the next spread shows on its back while
  // the right half lies uncovered.
  const at = rowAt(1 - 0.3 ** (1 / 3), { mode: 'simulation', direction: 'next', spread: true });
  expect(at(2)).toEqual(red);
  expect(at(80)).toEqual(blue);
  expect(at(197)).toEqual(grey);
});

test('the turned part of a leaf casts its shadow onto its own page', () => {
  // Early in the turn: its edge has not reached the spine.
  const at = rowAt(1 - 0.85 ** (1 / 3), { mode: 'simulation', direction: 'next', spread: true });
  const xs = Array.from({ length: 100 }, (_, i) => 100 + i);
  // The green half has no blue in it and both halves of the next spread have, so the first blue
  // pixel marks the edge of the turned part. Green that is darker two pixels before it can only be
  // shadow, and pure green at the spine shows that the shadow ends.
  const edge = xs.find((x) => at(x)[2]! > 0)!;
  expect(at(100)).toEqual(green);
  expect(at(edge - 2)[1]).toBeLessThan(250);
});

test.each<[PageMode, number]>([
  // What comes after the last page lies there: the last page bends away, moves aside or slides off and dims it.
  ['simulation', 0],
  ['slide', 0],
  ['cover', 0.4 - 0.3 * 0.25],
])('%s uncovers what lies under the canvas', (mode, dimmed) => {
  const beneath: TurnPage = { picture: 'opening', image: undefined };
  const at = rowAt(1 - 0.75 ** (1 / 3), { mode, direction: 'next' }, [current, beneath]);
  expect(at(2)).toEqual(red);
  // Alpha tells whether the canvas was cleared: 0 where nothing dims the opening, and for a cover
  // a quarter of the way 0.4 - 0.075 = 0.325, about 83 of 255.
  expect(Math.abs(at(197)[3]! - 255 * dimmed)).toBeLessThanOrEqual(2);
});
