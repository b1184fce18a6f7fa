/*
 * Plays fingers on LayerGestures with plain down, move, up and cancel calls, on the engine of a
 * TestReader, and checks pulls, long presses, handle drags and what ends a selection. The last
 * table tests menuTop by itself. Time stands still unless passTime moves it, so a long press or a
 * spring happens only where a test waits for it. selectIn leaves a word selected with the finger
 * lifted, and that is where dragHandle and the tests of selections start.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Offset, rect } from '../../../common/geometry.ts';
import { testBook } from '../../../engine/book/testing/test_book.ts';
import { passTime, TestReader } from '../../../engine/reader/testing/reader_in_tests.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { LayerGestures } from './layer_gestures.ts';
import { menuTop } from './menu_top.ts';
import type { SelectionEnd } from './text_selection.ts';

setUpSkia();

const onPullBookmark = vi.fn(async () => {});
const onInteraction = vi.fn();
const vibrate = vi.fn();
let reader: TestReader;
let gestures: LayerGestures;

beforeEach(() => {
  vi.clearAllMocks();
  // The spring reckons with performance.now(), so the clock has to be faked together with the
  // timers. Frames become timeouts of 16 ms and run within passTime too.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  vi.stubGlobal('requestAnimationFrame', (frame: () => void) => setTimeout(frame, 16));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  vi.stubGlobal('navigator', { vibrate });
  reader = new TestReader();
  // Neither a pull nor a long press begins while a page is turning.
  reader.engine.turnInProgress = false;
  const inputs = { scroll: false, bookmarked: false, onPullBookmark, onSelectionAction: vi.fn(), onInteraction };
  gestures = new LayerGestures(reader.engine, inputs);
});

afterEach(async () => {
  gestures.dispose();
  reader.engine.dispose();
  // Longer than one frame of 16 ms, so a frame still due runs before the stubs are taken away.
  await passTime(20);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const at = (position: Offset, pointer = 1) => ({ pointer, position, time: 0 });

/**
 * Leaves the finger down, so that a test can look before it lifts. Travels count from where the
 * finger came down, not from the step before: '0,200 0,50' ends 50 below the start.
 */
function drag(from: Offset, travels: readonly (readonly number[])[], handle?: SelectionEnd): void {
  gestures.down(at(from), handle);
  for (const [x, y] of travels) gestures.move(at({ x: from.x + x!, y: from.y + y! }));
}

/**
 * The position is of no account, since up() reads only the pointer.
 */
const lift = () => gestures.up(at({ x: 0, y: 0 }));

/** Holds a finger on the first word of a paragraph. */
async function selectIn(body: string, paragraph = 0): Promise<void> {
  await reader.open(testBook([body, '<p>Next</p>']));
  await reader.settle();
  const { offset, block } = reader.engine.visibleFragments[paragraph]!;
  // The box of the character at offset 1 of the block, so the first word needs at least two
  // letters. Offsets of the block have to be mapped to those of the paragraph before boxesFor can
  // use them.
  const [letter] = block.paragraph!.boxesFor(block.textMap.blockToPara(1), block.textMap.blockToPara(2));
  gestures.down(at({ x: offset.x + letter!.left + 1, y: offset.y + (letter!.top + letter!.bottom) / 2 }));
  // Has to outlast the long press, because lifting the finger clears its timer.
  await passTime(520);
  lift();
}

function dragHandle(end: SelectionEnd, to: Offset): string | undefined {
  const { anchor, caret } = gestures.text.handle(end);
  // Starts a little off the anchor and travels as far as the caret is from its goal. This relies
  // on the caret keeping its distance from the finger during the drag.
  drag({ x: anchor.x + 10, y: anchor.y + 10 }, [[to.x - caret.x, to.y - caret.y]], end);
  lift();
  return gestures.text.selection?.text;
}

// Columns after the way: the page's distance before the lift, the toggles and the clicks. A finger
// 122 down gives 122 × 0.62 = 75.64, just short of the 76 that arm the pull; 123 gives 76.26. A
// travel of 400 would give 248 and is held at 120. Going back up disarms the pull, so arming it
// again clicks a second time.
test.each([
  ['just too short', '0,122', 75.64, 0, 0],
  ['just long enough', '0,123', 76.26, 1, 1],
  ['far, and aside once it is a pull', '0,20 300,400', 120, 1, 1],
  ['sideways first', '13,13 13,200', 0, 0, 0],
  ['taken back', '0,200 0,50', 31, 0, 1],
  ['taken back and made again', '0,200 0,-50 0,150', 93, 1, 2],
])('a pull: %s', async (_, way, distance, toggles, clicks) => {
  const travels = way.split(' ').map((step) => step.split(',').map(Number));
  drag({ x: 50, y: 200 }, travels);
  expect(gestures.pull.distance).toBeCloseTo(distance);
  lift();
  expect([onPullBookmark.mock.calls.length, vibrate.mock.calls.length]).toEqual([toggles, clicks]);
  // The spring takes 280 ms, and the frame at 288 ms is the first to find no time left.
  await passTime(300);
  expect(gestures.pull.distance).toBe(0);
});

test('a second finger, a lost finger, a page on the finger or a save under way leave the bookmark alone', async () => {
  const pull = () => drag({ x: 50, y: 200 }, [[0, 200]]);
  pull();
  // The second finger ends the press, so lifting the first has no pull to release. Both still have
  // to leave, or the next pull would itself count as a second finger.
  gestures.down(at({ x: 300, y: 300 }, 2));
  gestures.cancel(2);
  lift();
  pull();
  gestures.cancel(1);
  reader.engine.turnInProgress = true;
  pull();
  lift();
  reader.engine.turnInProgress = false;
  expect(onPullBookmark).not.toHaveBeenCalled();

  // This save never settles, so savingTarget stays true and the second pull is turned away at its
  // start.
  onPullBookmark.mockReturnValueOnce(new Promise(() => {}));
  for (let i = 0; i < 2; i++) {
    pull();
    lift();
    await passTime(300);
  }
  expect([onPullBookmark.mock.calls.length, gestures.pull.savingTarget]).toEqual([1, true]);
});

test('handles may cross, and the next drag still moves the end that the finger holds', async () => {
  await selectIn('<p>alpha</p><p>beta</p><p>gamma</p><p>delta</p>');
  expect([gestures.text.selection!.text, onInteraction.mock.lastCall]).toEqual(['alpha', [true]]);
  const endOf = (paragraph: number) => {
    const { top, bottom } = reader.engine.visibleFragments[paragraph]!.rect;
    return { x: 300, y: (top + bottom) / 2 };
  };
  // The dragged start passes the fixed end behind 'alpha', so the selection now runs from there to
  // the finger. The end that was dragged is thus the 'end' handle of the next step.
  expect(dragHandle('start', endOf(2))).toBe('beta\ngamma');
  expect(dragHandle('end', endOf(3))).toBe('beta\ngamma\ndelta');
});

// Each drag names the handle, the side on which it hangs, the word to reach and the text then
// selected. Latin words inside Hebrew run left to right, so a finger going left meets 'three'
// before 'two'. The selection follows the order of the text and holds both as soon as 'three' is
// reached.
test.each([
  [
    'Hebrew',
    '<p dir="rtl">אחת שתיים שלוש</p>',
    [
      ['end', 'left', 'שתיים', 'אחת שתיים'],
      ['end', 'left', 'שלוש', 'אחת שתיים שלוש'],
    ],
  ],
  [
    'Latin words in Hebrew',
    '<p dir="rtl">אחת two three ארבע</p>',
    [
      ['end', 'left', 'three', 'אחת two three'],
      ['end', 'left', 'two', 'אחת two three'],
      ['end', 'left', 'ארבע', 'אחת two three ארבע'],
    ],
  ],
  [
    'Hebrew words in English',
    '<p dir="ltr">אחת שתיים three four</p>',
    [
      ['start', 'right', 'three', 'אחת שתיים three'],
      ['end', 'right', 'four', 'אחת שתיים three four'],
    ],
  ],
] as const)('a selection grows with the finger, drag after drag: %s', async (_, body, drags) => {
  await selectIn(body);
  const { block, offset } = reader.engine.visibleFragments[0]!;
  for (const [end, side, word, expected] of drags) {
    const { caret, side: handleSide } = gestures.text.handle(end);
    expect(handleSide).toBe(side);
    const at = block.textMap.blockToPara(body.replaceAll(/<.*?>/g, '').indexOf(word));
    const edge = block.paragraph!.boxesFor(at, at + word.length)[0]![side];
    // Aims one pixel inside the word's far edge, at the height of the caret, so the finger stays
    // on the line.
    expect(dragHandle(end, { x: offset.x + edge + (side === 'left' ? 1 : -1), y: caret.y })).toBe(expected);
  }
});

test.each([
  ['a turn', () => void reader.engine.next()],
  ['a new layout', () => reader.engine.attachViewport({ width: 500, height: 844 }, 1)],
  ['a second finger', () => [1, 2].forEach((pointer) => gestures.down(at({ x: 9, y: 9 }, pointer)))],
])('%s ends a selection, a repaint does not', async (_, disturb) => {
  await selectIn('<p>alpha</p>');
  // The repaint comes first and must leave the selection alone; otherwise the disturbance after it
  // would prove nothing.
  reader.engine.setAnnotationCfis([]);
  expect(gestures.text.selection).toBeDefined();
  disturb();
  await passTime(200);
  await reader.settle();
  expect([gestures.text.selection, onInteraction.mock.lastCall]).toEqual([undefined, [false]]);
});

test('nothing is selected under the bars or beside the text, and pages turn again', async () => {
  reader.engine.setChromeVisible(true);
  await selectIn('<p>alpha</p>');
  expect(onInteraction).not.toHaveBeenCalled();
  reader.engine.setChromeVisible(false);
  gestures.down(at({ x: 200, y: 700 }));
  await passTime(520);
  // A press beside the text reports true and then false. Without the second call the reader would
  // go on taking the selection for active.
  expect([gestures.text.selection, onInteraction.mock.calls]).toEqual([undefined, [[true], [false]]]);
});

// Each line is 10 high. Tops of 200 and 220 leave room above: 200 - 76 = 124. From 82 that gives
// 6, which isn't past the margin, so the menu goes below: 112 + 28 = 140. In the first spread 410
// - 76 = 334 would cover the handle of the line at 400, so 400 - 76 = 324 is taken.
test.each([
  ['above the selection', 0, [200, 220], 124],
  ['below its handles', 0, [82, 102], 140],
  ['below its handles, under a status bar', 47, [100, 120], 158],
  ['between the handles', 0, [40, 810], 734],
  ['above the handles of both pages of a spread', 0, [400, 800, 30, 410], 324],
  ['below the handles of both pages of a spread', 0, [60, 800, 30, 50], 98],
])('the menu stands %s', (_, bar, tops, expected) => {
  const lines = tops.map((top) => rect(0, top, 90, 10));
  expect(menuTop(lines, bar, 844)).toBe(expected);
});
