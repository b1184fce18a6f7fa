/*
 * Drives the turn controller with drags, releases and taps of no real duration: a test clock hands
 * out frames on demand, and draining it plays an animation to its end and counts its frames.
 * Commits are gathered in a list, so the tests can tell the answer a turn promises from the moment
 * it takes effect. They also cover turns that are cut short, cancelled or disposed.
 */
import { beforeEach, expect, test } from 'vitest';
import type { PageMode } from '../../settings/reader_options.ts';
import { TestFrames } from '../testing/test_frames.ts';
import { TurnController, type TurnDirection } from './turn_controller.ts';

const still = { x: 0, y: 0 };

const interval = 1000 / 60;

let frames: TestFrames;
let commits: TurnDirection[];

// A new clock and an empty list for each test, so that no frame or commit carries over.
beforeEach(() => {
  frames = new TestFrames(interval);
  commits = [];
});

/**
 * The page is 400 wide, which the expected numbers rest on: 8 px are a progress of 0.02. A leaf of
 * 0 stands for a single page.
 */
function controller(mode: PageMode, { rtl = false, leaf = 0 } = {}): TurnController {
  const turn = new TurnController(mode, rtl, frames);
  turn.pageWidth = 400;
  turn.pageHeight = 800;
  turn.spreadLeafWidth = leaf;
  turn.spineX = 200;
  turn.onCommit = (direction) => commits.push(direction);
  return turn;
}

/** Drags from the middle by `x` in steps, as fingers do. */
function drag(turn: TurnController, x: number, canNext = true, canPrev = true): void {
  turn.beginDrag({ x: 200, y: 400 }, canNext, canPrev);
  for (let step = 1; step <= 4; step++) turn.updateDrag({ x: 200 + (x * step) / 4, y: 400 });
}

test('a drag takes its direction from the first 8 px that go more sideways than up or down', () => {
  const turn = controller('slide');
  turn.beginDrag({ x: 200, y: 400 }, true, true);
  const { revision } = turn;
  // Seven px are too few, and the next point is 10 px sideways but 12 down. Only the third, 8 px
  // sideways against 7 up, settles the direction.
  turn.updateDrag({ x: 193, y: 400 });
  turn.updateDrag({ x: 190, y: 412 });
  expect(turn.direction).toBeUndefined();
  expect(turn.revision).toBe(revision);
  turn.updateDrag({ x: 192, y: 393 });
  expect(turn).toMatchObject({ direction: 'next', dx: -8, progress: 0.02 });
});

// A slide turns from 112 of 400 px, or 0.28 of the width, and the time left shrinks with the way
// left: 260 × 0.72 = 187 ms. After 300 px that would be 65 ms, but 100 are expected.
test.each<[PageMode, boolean, number, number, boolean, number]>([
  // style, right to left, finger's way, its speed, turns, milliseconds it takes from there
  ['slide', false, -111, 0, false, 220],
  ['slide', false, -112, 0, true, 187],
  ['slide', false, 112, 0, true, 187],
  ['slide', true, 112, 0, true, 187],
  ['slide', false, -40, -600, true, 234],
  ['slide', false, -40, -599, false, 220],
  ['slide', false, -300, 900, true, 100],
  ['cover', false, -200, 0, true, 140],
  ['simulation', false, -108, 0, false, 260],
  ['simulation', false, -200, 600, false, 260],
  ['simulation', false, 20, 600, true, 380],
])(
  '%s, right to left %s: let go after %d px at %d px a second, it turns: %s',
  async (mode, rtl, x, speed, turns, duration) => {
    const turn = controller(mode, { rtl });
    drag(turn, x);
    // The answer comes on release, before any frame has run; the commit waits until the page has
    // arrived.
    expect(await turn.endDrag({ x: speed, y: 0 })).toBe(turns);
    expect(commits).toEqual([]);
    // Time is counted in whole frames, so it may be off by one interval.
    expect(Math.abs(frames.drain() * interval - duration)).toBeLessThanOrEqual(interval);
    expect(commits).toEqual(turns ? [x < 0 === rtl ? 'prev' : 'next'] : []);
    expect(turn).toMatchObject({ phase: 'idle', direction: undefined, dx: 0, progress: 0 });
  },
);

test('pulled back past its start, a page lies in its place and does not turn', async () => {
  for (const mode of ['slide', 'cover'] as const) {
    const turn = controller(mode);
    drag(turn, -100);
    // The finger is now 160 px right of its start, but the direction stays next and the page stops
    // at 0 instead of starting a turn the other way. Even a quick flick to the left then does not
    // turn it.
    turn.updateDrag({ x: 360, y: 400 });
    expect(turn).toMatchObject({ direction: 'next', dx: 0, progress: 0 });
    expect(await turn.endDrag({ x: -900, y: 0 })).toBe(false);
  }
});

test('towards a side without a page the page gives a little and springs back', async () => {
  for (const mode of ['simulation', 'slide'] as const) {
    const turn = controller(mode);
    drag(turn, -100, false);
    expect(turn).toMatchObject({ rubberBand: true, dx: -15, progress: 0, curlGeometry: undefined });
    // The page follows by 0.15 of the finger's way, -15 for -100, but no further than 24 px: -300
    // would otherwise give -45.
    turn.updateDrag({ x: -100, y: 400 });
    expect(turn.dx).toBe(-24);
    expect(await turn.endDrag({ x: -900, y: 0 })).toBe(false);
    frames.drain();
    expect(commits).toEqual([]);
  }
  // With no page on either side the drag is refused at once.
  expect(controller('slide').beginDrag(still, false, false)).toBe(false);
});

test('a cancelled drag falls back whatever its progress', async () => {
  for (const mode of ['simulation', 'cover', 'slide'] as const) {
    const turn = controller(mode);
    // At 390 of 400 px a plain release would turn the page, so only the cancelling can hold it
    // back.
    drag(turn, -390);
    expect(await turn.endDrag(still, { canceled: true })).toBe(false);
    frames.drain();
  }
  expect(commits).toEqual([]);
});

test('the edge of a curl catches up with the finger, then stays under it', () => {
  const turn = controller('simulation');
  turn.beginDrag({ x: 200, y: 400 }, true, true);
  turn.updateDrag({ x: 190, y: 400 });
  // The curl starts at the page's right edge although the finger is at 190, and the frames that
  // follow close the gap.
  expect(turn.curlGeometry!.finger.x).toBe(400);
  frames.next();
  expect(turn.curlGeometry!.finger.x).toBeLessThan(400);
  frames.drain();
  expect(turn.curlGeometry!.finger).toEqual({ x: 190, y: 400 });

  turn.cancelTurn();
  // Begun 5 px from the edge, the drag has the curl under the finger without any frame.
  turn.beginDrag({ x: 395, y: 400 }, true, true);
  turn.updateDrag({ x: 385, y: 400 });
  expect(turn.curlGeometry!.finger.x).toBe(385);
});

test.each([
  // A single page leaves to the left, or comes back from there; a leaf turns from its own side to the other.
  ['next', false, 0, 0, 1],
  ['prev', false, 0, 1, 0],
  ['next', true, 0, 1, 0],
  ['prev', true, 0, 0, 1],
  ['next', false, 200, 0, 1],
  ['prev', true, 200, 0, 1],
] as const)('a whole curl: %s, right to left %s, leaf %d', async (direction, rtl, leaf, first, last) => {
  const turn = controller('simulation', { rtl, leaf });
  const travels: number[] = [];
  turn.addListener(() => {
    if (turn.curlGeometry) travels.push(turn.curlGeometry.travel);
  });
  const ended = turn.animateTurn(direction);
  frames.drain();
  await ended;
  expect(travels[0]).toBe(first);
  expect(travels.at(-1)).toBe(last);
  // The factor is 1 or -1, so one comparison sorts upwards or downwards as the row demands: travel
  // may pause but never go back.
  expect(travels).toEqual(travels.toSorted((a, b) => (last - first) * (a - b)));
  expect(commits).toEqual([direction]);
});

test.each(['simulation', 'slide', 'cover'] as const)('with reduced motion a turn takes one frame: %s', (mode) => {
  frames.skipsMotion = true;
  void controller(mode).animateTurn('next');
  expect([frames.drain(), commits]).toEqual([1, ['next']]);
});

test('what comes during a turn ends it first, and every turn is answered', async () => {
  const turn = controller('slide');
  const answers: string[] = [];
  void turn.animateTurn('next').then(() => answers.push('cut short'));
  frames.next();
  void turn.animateTurn('next').then(() => answers.push('ended by a finger'));
  // The second turn brings the first to its end, commit included, before it starts itself; the
  // drag below does the same to the second.
  expect(commits).toEqual(['next']);
  turn.beginDrag(still, true, true);
  expect(commits).toEqual(['next', 'next']);
  turn.cancelTurn();
  void turn.animateTurn('prev').then(() => answers.push('cancelled'));
  // Cancelling answers the promise without a commit, and so does disposing.
  turn.cancelTurn();
  void turn.animateTurn('prev').then(() => answers.push('disposed'));
  turn.dispose();
  // The answers are pushed in microtasks, so the test has to yield once before it looks at them.
  await Promise.resolve();
  expect(answers).toEqual(['cut short', 'ended by a finger', 'cancelled', 'disposed']);
  expect(commits).toEqual(['next', 'next']);
  expect(frames.drain()).toBe(0);
});

test('the turn is over before it is committed, and listeners hear of it last', () => {
  const turn = controller('cover');
  const events: string[] = [];
  turn.onCommit = () => events.push(`commit while ${turn.phase}`);
  void turn.animateTurn('next');
  // Added after the turn has begun, so that only its end is recorded.
  turn.addListener(() => events.push(turn.phase));
  turn.jumpToEnd();
  expect(events).toEqual(['commit while idle', 'idle']);
});
