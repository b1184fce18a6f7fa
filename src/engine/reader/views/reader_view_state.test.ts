import { expect, test, vi } from 'vitest';
import { debugLog } from '../../../common/debug_log.ts';
import type { Offset } from '../../../common/geometry.ts';
import { testBook } from '../../book/testing/test_book.ts';
import type { ReaderSettings } from '../../settings/reader_settings.ts';
import { rangeBoxes, textFragmentsOf } from '../place/text_fragments.ts';
import { passTime, phone, type TestReader } from '../testing/reader_in_tests.ts';
import { openForView, setUpViews, TestFingers, TestHost, TestScreen } from '../testing/view_in_tests.ts';
import { ReaderViewState } from './reader_view_state.ts';

vi.mock('../../../common/debug_log.ts', { spy: true });

let reader: TestReader;
let view: ReaderViewState;
let fingers: TestFingers;
const screen = new TestScreen();
const host = new TestHost();

setUpViews(() => {
  view.dispose();
  reader.engine.dispose();
});

/** Each section is one page. */
const pages = ['Zero', 'One', 'Two', 'Three'].map((word) => `<p>${word}</p>`);

async function show(
  bytes: Uint8Array,
  { hasEndPage = false, ...settings }: Partial<ReaderSettings> & { hasEndPage?: boolean } = {},
) {
  host.log.length = 0;
  host.hasEndPage = hasEndPage;
  host.onPrepareEndDetail = undefined;
  reader = await openForView(bytes, host, settings, (engine) => {
    view = new ReaderViewState(engine, screen, host);
    view.attachViewport(phone, 1);
  });
  const { gestures } = view;
  fingers = new TestFingers({
    down: (point) => gestures.down(point),
    move: (point) => gestures.move(point),
    up: (point) => gestures.up(point),
    cancel: (pointer) => gestures.cancel(pointer),
  });
}

const bottom = 800;

/** Goes from one place to another, and tells what happened on the way and where the reader is afterwards. */
async function drag(x: number, to: number, { frames = 10, rests = true } = {}): Promise<void> {
  fingers.down({ x, y: bottom });
  await fingers.move({ x, y: bottom }, { x: to, y: bottom }, { frames });
  fingers.up({ x: to, y: bottom }, { rests });
  await screen.run();
}

/** A word under the finger would be taken: these taps are below the text. */
async function tap(x: number): Promise<void> {
  fingers.tap(x, bottom);
  await screen.run();
}

test('taps in quick succession turn a page each, and the page before never comes back', async () => {
  await show(testBook(pages));
  const atRest = new Set<number>();
  screen.onPaint = () => {
    if (!reader.engine.turnInProgress) atRest.add(reader.engine.sectionIndex);
  };
  for (let i = 0; i < 3; i++) {
    fingers.tap(380, bottom);
    await screen.run(3);
  }
  await screen.run();
  screen.onPaint = undefined;
  expect(atRest).not.toContain(0);
  expect(reader.engine.sectionIndex).toBe(3);
  await tap(10);
  expect(reader.engine.sectionIndex).toBe(2);
});

test.each(['simulation', 'cover', 'slide'] as const)(
  'a finger turns pages, or lets them fall back: %s',
  async (pageMode) => {
    await show(testBook(pages), { pageMode });
    const sectionAfter = async (act: () => Promise<void>) => {
      await act();
      return reader.engine.sectionIndex;
    };
    expect(await sectionAfter(() => drag(380, 100))).toBe(1);
    expect(await sectionAfter(() => drag(380, 340))).toBe(1);
    expect(await sectionAfter(() => drag(380, 300, { frames: 4, rests: false }))).toBe(2);
    expect(await sectionAfter(() => drag(100, 380))).toBe(1);

    const start = { x: 380, y: bottom };
    const far = { x: 80, y: bottom };
    const begin = async () => {
      fingers.down(start);
      await fingers.move(start, far);
      await screen.run(2);
    };
    const pullBack = async () => {
      await begin();
      await fingers.move(far, { x: 385, y: bottom });
      fingers.up({ x: 385, y: bottom }, { rests: true });
      await screen.run();
    };
    expect(await sectionAfter(pullBack)).toBe(1);
    const loseIt = async () => {
      await begin();
      fingers.cancel();
      await screen.run();
    };
    expect(await sectionAfter(loseIt)).toBe(1);
    const addFinger = async () => {
      await begin();
      fingers.down({ x: 200, y: 200 }, 2);
      fingers.up({ x: 200, y: 200 }, { pointer: 2 });
      fingers.up(far);
      await screen.run();
    };
    expect(await sectionAfter(addFinger)).toBe(1);
    expect(await sectionAfter(() => drag(380, 100))).toBe(2);
    expect(host.log).toEqual([]);
  },
);

test('whatever else turns a page overrides the finger, and a jump overrides both', async () => {
  await show(testBook(pages));
  const { engine } = reader;
  fingers.down({ x: 380, y: bottom });
  await fingers.move({ x: 380, y: bottom }, { x: 60, y: bottom });
  await screen.run(2);
  const turned = engine.next('key');
  await screen.run(3);
  await fingers.move({ x: 60, y: bottom }, { x: 20, y: bottom });
  fingers.up({ x: 20, y: bottom });
  await screen.run();
  expect([await turned, engine.sectionIndex]).toEqual([true, 1]);

  const overtaken = engine.next('tap');
  await screen.run(4);
  await screen.finish(engine.goToSection(3));
  await screen.run();
  expect([await overtaken, engine.sectionIndex]).toEqual([false, 3]);
});

test('a turn that fails to land holds up none after it', async () => {
  await show(testBook(pages));
  const { engine } = reader;
  vi.spyOn(engine, 'commitTurn').mockRejectedValueOnce(new Error('The page is gone.'));
  await expect(screen.finish(engine.next('tap'))).rejects.toThrow('The page is gone.');
  expect([await screen.finish(engine.next('tap')), engine.sectionIndex]).toEqual([true, 1]);
});

test('after the last page comes the end page, and back from it the last page', async () => {
  await show(testBook(pages), { hasEndPage: true });
  const { engine } = reader;
  await screen.finish(engine.goToSection(3));
  expect(await screen.finish(engine.next('autoPage'))).toBe(false);
  expect([view.endPage.isMounted, host.log]).toEqual([false, []]);

  engine.startAutoPage({ speed: 1, direction: 'horizontal', guideColor: 'none' });
  view.pressKey({ key: 'PageDown', shiftKey: false });
  await screen.run();
  expect([view.endPage.isShown, engine.autoPageActive, engine.sectionIndex]).toEqual([true, false, 3]);
  expect(host.log.splice(0)).toEqual(['end', 'end page true']);
  await drag(380, 100);
  expect(view.endPage.isShown).toBe(true);
  await drag(10, 300);
  expect([view.endPage.isShown, engine.sectionIndex]).toEqual([false, 3]);
  expect(host.log.splice(0)).toEqual(['end page false']);

  await drag(380, 100);
  expect(host.log.splice(0)).toEqual(['end', 'end page true']);
  view.attachViewport({ width: 700, height: 400 }, 1);
  expect(host.log.splice(0)).toEqual(['end page false']);
  await reader.settle();
  await reader.idle(500);
  expect(await screen.finish(view.endPage.goTo())).toBe(true);
  expect(host.log.splice(0)).toEqual(['end page true']);
  await screen.finish(view.returnFromEndPage());
  expect([view.endPage.isShown, engine.sectionIndex]).toEqual([false, 3]);
});

test.each([
  ['fail', () => Promise.reject(new Error('No details.'))],
  ['never come', () => new Promise<void>(() => {})],
])('the end page opens although its details %s, and they are asked for once', async (_, load) => {
  await show(testBook(pages.slice(0, 1)), { hasEndPage: true });
  host.onPrepareEndDetail = vi.fn(load);
  await drag(380, 100);
  expect(view.endPage.isMounted).toBe(true);
  await passTime(300);
  await screen.run();
  expect(host.log.splice(0)).toEqual(['end', 'end page true']);
  await drag(100, 380);
  expect(host.log).toEqual(['end page false']);
  expect(host.onPrepareEndDetail).toHaveBeenCalledOnce();
});

test.each(['prepareTurn', 'commitTurn'] as const)('a drag that fails in %s is logged', async (step) => {
  await show(testBook(pages));
  vi.mocked(debugLog).mockClear();
  vi.spyOn(reader.engine, step).mockRejectedValueOnce(new Error('The page is gone.'));
  await drag(380, 100);
  expect(debugLog).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('The page is gone.'));
});

test('without an end page the reader hears that the book is over, and only the finger feels it', async () => {
  await show(testBook(pages.slice(0, 1)));
  await tap(380);
  await drag(380, 100);
  expect(host.log.splice(0)).toEqual(['end', 'end']);
  expect(await screen.finish(reader.engine.prev('tap'))).toBe(false);
});

/** The middle of a word on the page. */
function placeOf(word: string): Offset {
  for (const fragment of textFragmentsOf(reader.engine.visibleFragments)) {
    const text = fragment.box.items.map((item) => (item.kind === 'text' ? item.text : '')).join('');
    const start = text.indexOf(word);
    const [box] = start < 0 ? [] : rangeBoxes(fragment, { start, end: start + word.length });
    if (box) return { x: (box.left + box.right) / 2, y: (box.top + box.bottom) / 2 };
  }
  throw new Error(`“${word}” is not on the page.`);
}

test('a tap hides the bars, follows a link, turns the page or takes a word, in this order', async () => {
  const words = 'word '.repeat(40);
  const links = '<a href="2.xhtml">away</a> and a note<a epub:type="noteref" href="#n">note1</a>';
  await show(
    testBook([`<p>${links} ${words}</p><aside id="n"><p>What it says</p></aside>`, '<p>One</p>', '<p>Two</p>']),
  );
  const { engine } = reader;
  const tapWord = async (word: string) => {
    const { x, y } = placeOf(word);
    fingers.tap(x, y);
    await screen.run();
    await passTime(400);
    return host.log.splice(0);
  };
  expect(await tapWord('note1')).toEqual(['footnote What it says']);
  expect(await tapWord('word')).toEqual(['word word']);
  // A word at the very edge is a word; below the text, the edge turns the page.
  const { y } = placeOf('word');
  fingers.tap(30, y + 60);
  await passTime(500);
  expect([host.log.splice(0), engine.sectionIndex]).toEqual([['word word'], 0]);

  fingers.tap(200, bottom);
  await passTime(500);
  expect(host.log.splice(0)).toEqual(['bars true']);
  expect(await tapWord('away')).toEqual(['bars false']);
  expect([await tapWord('away'), engine.sectionIndex]).toEqual([[], 2]);

  fingers.tap(200, bottom);
  fingers.tap(200, bottom);
  await passTime(500);
  expect(host.log).toEqual([]);
});

test('a tap takes no word of a page that came after it', async () => {
  await show(testBook(['<p>First</p>', '<p>Other</p>']));
  const { x, y } = placeOf('First');
  fingers.tap(x + 10, y);
  await passTime(20);
  await reader.engine.commitTurn('next', 'key');
  await passTime(500);
  expect([reader.engine.sectionIndex, host.log]).toEqual([1, []]);
});

test('books from right to left turn the other way; the way out stays on the left', async () => {
  await show(testBook(pages, [], { rtl: true }));
  const { engine } = reader;
  const sectionAfter = async (act: Promise<void>) => {
    await act;
    return engine.sectionIndex;
  };
  expect(await sectionAfter(drag(100, 380))).toBe(1);
  expect(await sectionAfter(tap(10))).toBe(2);
  expect(await sectionAfter(drag(380, 100))).toBe(1);
  view.pressKey({ key: 'ArrowRight', shiftKey: false });
  await screen.run();
  expect([engine.sectionIndex, host.log]).toEqual([0, []]);

  await drag(20, 300);
  await drag(20, 300);
  expect([engine.sectionIndex, host.log]).toEqual([0, ['bars true', 'exit']]);
});
