import { expect, test } from 'vitest';
import { BookScale, type BookScaleFields, chapterMarks } from './book_scale.ts';
import { ProgressState } from './progress_state.ts';

const toc = ['Two', ' ', ' One ', 'Lost'].map((label, id) => ({ id, label, href: '', depth: 0 }));

/** Page 41 of 400, with an end page. */
const scaleOf = (fields: Partial<BookScaleFields> = {}) =>
  new BookScale({
    fraction: 0.1,
    chapterTitle: 'Here',
    bodyPages: 400,
    totalPages: 401,
    currentPage: 41,
    fractionChapters: chapterMarks(toc, [0.5, 0.4, 0.2]),
    pageChapters: chapterMarks(toc, [201, 150, 81, undefined]),
    ...fields,
  });
const uncounted = { bodyPages: undefined, totalPages: undefined, currentPage: undefined };

function opened(scale = scaleOf()) {
  const seeks: string[] = [];
  const state = new ProgressState(scale, {
    onSeekPage: (page) => seeks.push(`page ${page}`),
    onSeekFraction: (fraction) => seeks.push(`fraction ${fraction}`),
  });
  return { state, seeks };
}

test.each([
  ['pages', scaleOf(), ['', 'One', 'One', 'Two']],
  ['fractions', scaleOf(uncounted), ['Here', 'One', 'One', 'Two']],
])('chapters along the slider, by %s', (_, scale, chapters) => {
  expect([0.1, 0.2, 0.49, 0.5].map((value) => scale.chapterAt(value))).toEqual(chapters);
});

test('the last page of text and the end page both are all of the book', () => {
  const scale = scaleOf();
  const at = (value: number) => [scale.pageAt(value), scale.isEndPageAt(value), scale.textShareAt(value)];
  expect([at(399 / 400), at(1)]).toEqual([
    [400, false, 1],
    [401, true, 1],
  ]);
  expect(scaleOf({ totalPages: 400 }).isEndPageAt(1)).toBe(false);
  const onePage = scaleOf({ bodyPages: 1, totalPages: 1, currentPage: 1 });
  expect([onePage.position, onePage.pageAt(0.9)]).toEqual([0, 1]);
});

test.each([
  [0.25, 1800, 3],
  [0.25, 12_000, 10],
  [0.25, 900_000, 25],
  [0.25, 0, undefined],
  [0.004, 1800, undefined],
  [1, 1800, undefined],
])('at %d of 400 pages after %d s, the hours left are %s', (value, seconds, hours) => {
  expect(scaleOf({ totalPages: 400 }).hoursLeftAt(value, seconds)).toBe(hours);
});

test('a jump leaves a marker that leads back, once', () => {
  const { state, seeks } = opened();
  expect(state.marker).toBeUndefined();
  state.finish(0.5);
  state.follow(scaleOf());
  expect([state.value, state.marker]).toEqual([0.5, 0.1]);
  state.follow(scaleOf({ currentPage: 202 }));
  expect(state.value).toBe(201 / 400);
  state.goBack();
  expect([state.value, state.marker, state.returned]).toEqual([0.1, undefined, true]);
  expect(seeks).toEqual(['page 201', 'page 41']);
});

test('a drag ends when the pages are counted anew, and the next tap leads on', () => {
  const { state, seeks } = opened();
  state.start(0.3);
  state.follow(scaleOf({ bodyPages: 200, totalPages: 201 }));
  state.move(0.6);
  expect([state.isDragging, state.value]).toEqual([false, 0.2]);
  state.finish(0.6);
  expect([state.value, seeks]).toEqual([0.2, []]);
  state.finish(0.5);
  expect([seeks, state.marker]).toEqual([['page 101'], undefined]);
});

test('until the pages are counted the slider goes by fractions', () => {
  const { state, seeks } = opened(scaleOf(uncounted));
  state.finish(0.104);
  expect(state.marker).toBeUndefined();
  state.start(0.2);
  state.follow(scaleOf());
  state.finish(0.5);
  expect(seeks).toEqual(['fraction 0.104', 'page 201']);
});

test('a drag that the browser ends jumps nowhere, and the slider follows the book again', () => {
  const { state, seeks } = opened();
  state.start(0.7);
  state.cancel();
  state.follow(scaleOf({ currentPage: 81 }));
  expect([state.isDragging, state.value, seeks]).toEqual([false, 0.2, []]);
});
