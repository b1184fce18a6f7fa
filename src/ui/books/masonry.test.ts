import { expect, test } from 'vitest';
import { masonryColumns, placeMasonry } from './masonry.ts';

test('each tile goes under the column that ends highest, the first of equal ones', () => {
  const { cells, height } = placeMasonry([100, 60, 80, 50, 10], 3, 12);
  expect(cells.map(({ column, top }) => [column, top])).toEqual([
    [0, 0],
    [1, 0],
    [2, 0],
    [1, 72],
    [2, 92],
  ]);
  expect(height).toBe(122);
  expect(placeMasonry([], 3, 12).height).toBe(0);
});

test('a phone shows three columns, a sliver one', () => {
  expect([masonryColumns(358, 12), masonryColumns(396, 12), masonryColumns(397, 12), masonryColumns(0, 12)]).toEqual([
    3, 3, 4, 1,
  ]);
});
