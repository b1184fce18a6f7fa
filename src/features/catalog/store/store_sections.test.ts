/*
 * Checks what parseStoreSection derives when a served section leaves it out: a ranking's title,
 * key and ranks, and the query behind "More".
 */
import { expect, test } from 'vitest';
import { parseStoreSection } from './store_sections.ts';

const book = { id: 7 };

// Ranked books, a whole ranking and plain books, in this order. Plain books carry no rank and are
// counted from 1.
test.each([
  [{ rankings: [{ rank: 4, book }] }, 'hot', 4],
  [{ key: 'rating_rankings', rankings: [{ key: 'x', books: [{ rank: 2, book }] }] }, 'rating', 2],
  [{ key: 'classic', books: [book] }, 'classic', 1],
])('the ranking card of %j leads to "%s" and begins with rank %i', (json, rankingKey, rank) => {
  const section = parseStoreSection({ type: 'ranking', ...json });
  expect(section).toMatchObject({ title: '热读榜', rankingKey, items: [{ rank, book: { id: '7' } }] });
});

test.each([
  ['new_books', { title: '新书上架', sort: 'new' }],
  ['short_books', { title: '经典必读', rankingKey: 'short' }],
  ['classics', { title: '经典必读' }],
])('"More" of the row "%s" leads to %j', (key, more) => {
  const section = parseStoreSection({ type: 'book_row', key, title: '经典必读', books: [book] });
  expect(section).toEqual(expect.objectContaining({ more }));
});
