import { expect, test } from 'vitest';
import { testBook } from '../../book/testing/test_book.ts';
import { passTime, phone, type TestReader } from '../testing/reader_in_tests.ts';
import { openForView, setUpViews, TestFingers, TestHost, TestScreen } from '../testing/view_in_tests.ts';
import { ScrollReaderState } from './scroll_reader_state.ts';

let reader: TestReader;
let view: ScrollReaderState;
let fingers: TestFingers;
const screen = new TestScreen();
const host = new TestHost();

setUpViews(() => {
  view.dispose();
  reader.engine.dispose();
});

async function show(): Promise<void> {
  const long = '<p>Some words to read</p>'.repeat(40);
  host.log.length = 0;
  reader = await openForView(testBook([long, long, long]), host, { pageMode: 'scroll' });
  await screen.finish(reader.engine.goToSection(1));
  view = new ScrollReaderState(reader.engine, screen, host, () => false);
  view.attachViewport(phone, 1);
  fingers = new TestFingers(view);
}

/** Moves the text under a resting finger: upwards when negative. */
async function pull(distance: number): Promise<readonly [number, number]> {
  const from = { x: 200, y: 400 };
  const to = { x: 200, y: 400 + distance };
  fingers.down(from);
  await fingers.move(from, to, { frames: 20 });
  fingers.up(to, { rests: true });
  await screen.run();
  return [reader.engine.sectionIndex, Math.round(reader.engine.scrollOffset)];
}

test('the text follows the finger; pulled far beyond an end, the next section comes or the end of the one before', async () => {
  await show();
  const end = reader.engine.currentSectionLayout!.flowHeight - reader.engine.currentSectionLayout!.spec.contentHeight;
  const [, offset] = await pull(-200);
  expect(offset).toBeGreaterThan(150);
  expect(await pull(250)).toEqual([1, 0]);
  // Beyond the end the text follows half as far.
  expect(await pull(80)).toEqual([1, 0]);
  expect(await pull(200)).toEqual([0, Math.round(end)]);
  expect(await pull(-200)).toEqual([1, 0]);
});

test('where pulling down sets a bookmark, it leads nowhere', async () => {
  await show();
  view.setPullBookmark(true);
  expect(await pull(300)).toEqual([1, 0]);
  view.setPullBookmark(false);
  expect((await pull(300))[0]).toBe(0);
});

test('a fast throw bounces at the end of its section and stays there', async () => {
  await show();
  const from = { x: 200, y: 700 };
  const to = { x: 200, y: 380 };
  fingers.down(from);
  await fingers.move(from, to, { frames: 4 });
  fingers.up(to);
  await screen.run();
  const { flowHeight, spec } = reader.engine.currentSectionLayout!;
  expect(reader.engine.sectionIndex).toBe(1);
  expect(reader.engine.scrollOffset).toBeCloseTo(flowHeight - spec.contentHeight, 0);
});

test('a pull or a key beyond the last section tells once that the book is over', async () => {
  await show();
  await screen.finish(reader.engine.goToFraction(1));
  await pull(-60);
  expect(host.log).toEqual([]);
  await pull(-300);
  expect(host.log.splice(0)).toEqual(['end']);
  view.pressKey({ key: 'ArrowDown', shiftKey: false });
  await screen.run();
  expect(host.log).toEqual(['end']);
});

test('a throw runs on until a finger stops it, which is no tap; a jump wins over both', async () => {
  await show();
  const from = { x: 200, y: 700 };
  const to = { x: 200, y: 500 };
  fingers.down(from);
  await fingers.move(from, to, { frames: 5 });
  fingers.up(to);
  await screen.run(10);
  const running = reader.engine.scrollOffset;
  expect(running).toBeGreaterThan(250);
  fingers.tap(200, 400);
  await screen.run();
  await passTime(1000);
  expect(reader.engine.scrollOffset - running).toBeLessThan(60);
  expect(host.log).toEqual([]);

  fingers.down(from);
  await fingers.move(from, to, { frames: 5 });
  fingers.up(to);
  await screen.run(5);
  await reader.engine.goToSection(1);
  await screen.run();
  expect(reader.engine.scrollOffset).toBe(0);
});

test('a swipe from the left edge shows the bars and then leaves; two fingers do not tap', async () => {
  await show();
  for (let i = 0; i < 2; i++) {
    fingers.down({ x: 20, y: 400 });
    await fingers.move({ x: 20, y: 400 }, { x: 200, y: 400 });
    fingers.up({ x: 200, y: 400 });
  }
  expect(host.log.splice(0)).toEqual(['bars true', 'exit']);

  fingers.down({ x: 200, y: 400 });
  fingers.down({ x: 250, y: 400 }, 2);
  fingers.up({ x: 250, y: 400 }, { pointer: 2 });
  fingers.up({ x: 200, y: 400 });
  await passTime(500);
  expect(host.log).toEqual([]);
  fingers.tap(200, 400);
  await passTime(500);
  expect(host.log).toEqual(['bars false']);
});
