/*
 * Checks the folding of letters, the match against a shelf book and the cut around a found query,
 * with the inputs where they could go wrong.
 */
import { expect, test } from 'vitest';
import { LibraryBook } from '../../../data/library/library_book.ts';
import { foldSearch, matchesShelfQuery, splitAtQuery } from './search_match.ts';

test('folding takes the accents of Latin-1 away, and no others', () => {
  expect(foldSearch(' ÀÅ Ç ÈË ÌÏ Ñ ÒÖ ÙÜ Ýÿ ')).toBe('aa c ee ii n oo uu yy');
  expect(foldSearch('æøßðþ×÷œłčй😀')).toBe('æøßðþ×÷œłčй😀');
});

test.each([
  ['MISERABLES', true],
  ['mísèr', true],
  ['悲惨', true],
  [' hugo ', true],
  ['misérables victor', false],
  ['  ', false],
])('"%s" on the shelf: %s', (query, matches) => {
  const book = new LibraryBook({ title: 'Les Misérables', titleZh: '悲惨世界', author: 'Victor Hugo' });
  expect(matchesShelfQuery(book, query)).toBe(matches);
});

// 'İ' becomes two characters in small letters, so 'a' is found at 4 to 5 in a text of length 3,
// and nothing is marked.
test.each([
  ['Un Été, un été', ' ete', ['Un ', 'Été', ', un été']],
  ['Emma', 'x', undefined],
  ['Emma', ' ', undefined],
  ['İİa', 'a', undefined],
])('"%s" with "%s" marked', (text, query, parts) => {
  expect(splitAtQuery(text, query)).toEqual(parts);
});
