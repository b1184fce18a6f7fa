import { expect, test } from 'vitest';
import { BookDetail, BookMine, BookProgress } from './book_detail.ts';

test('what the service leaves out gets its ordinary value', () => {
  const detail = BookDetail.fromJson({ similar: [{ id: 7 }, 'no object'], my: null });
  expect(detail).toMatchObject({ book: { id: '', lang: 'en' }, description: undefined, my: { onShelf: false } });
  expect(detail.similar.map(({ id }) => id)).toEqual(['7']);
  expect(new BookMine({ rating: 'good' }).copyWith({ rating: undefined }).rating).toBeUndefined();
});

test.each([
  [0.5, 50],
  [1, 100],
  [1.5, 1.5],
  [250, 100],
  [-3, 0],
  ['37.5', 37.5],
  [null, 0],
])('progress of %s is %s per cent', (percent, expected) => {
  expect(BookProgress.fromJson({ percent }).percent).toBe(expected);
});

test.each([
  [0.4, 0.4],
  [40, 0.4],
  [0, 0],
  [150, 1],
  [-1, 0],
  ['40', undefined],
])('the reader’s own progress of %s is the fraction %s', (progress, expected) => {
  expect(BookMine.fromJson({ progress }).progress).toBe(expected);
});
