/*
 * Runs the catalogue parsers on replies with gaps, wrong kinds and useless rows, and checks which
 * rows survive and what fills the gaps. The last test checks which page a browse query opens.
 */
import { expect, test } from 'vitest';
import { type BrowseQuery, browseTarget } from './browse_query.ts';
import {
  parseAuthors,
  parseBooksPage,
  parseCategories,
  parseCollectionBooks,
  parseCollections,
  parseHotKeywords,
  parseLanguages,
  parseLevelCounts,
  parseRankedBooks,
  parseRankingPreviews,
} from './catalog_models.ts';

const [a, b] = [{ id: 'a' }, { id: 'b' }];

// An expected object names just the fields that matter, but its arrays must match in length. A
// null `list` gives way to `items`, while the text 'none' doesn't. The total '9' is no number, so
// the one book is counted.
test.each([
  [{}, { list: [], total: 0, page: 1, languages: [] }],
  [
    { list: null, items: [a], total: '9' },
    { list: [a], total: 1 },
  ],
  [{ list: 'none', items: [a] }, { list: [] }],
  [
    { list: [{ book: { id: 7 } }, { id: 1, book: {} }, 3], total: 40 },
    { list: [{ id: '7' }], total: 40 },
  ],
])('the page of books %j', (json, page) => expect(parseBooksPage(json)).toMatchObject(page));

// Ranks left out follow the position among the rows that remain: `b` is the fourth row given but
// gets rank 2.
test.each<[(value: unknown) => unknown, unknown[], unknown[]]>([
  [parseLanguages, [{ code: 'fr' }, { code: 'ja' }, {}], [{ name: '法语' }, { name: 'ja' }]],
  [
    parseAuthors,
    [{ id: 1, name: '伊索', name_orig: ' ', life: '前620' }, {}],
    [{ originalName: '伊索', lifeLine: '前620' }],
  ],
  [parseCollections, [{ id: 1, name: 'N', covers: ['u', '', 3] }], [{ title: 'N', covers: ['u', '3'] }]],
  [parseCollectionBooks, [{ book: a, note: 'First' }, { note: 'No book' }], [{ book: a, note: 'First' }]],
  [parseCategories, [{ id: 1, count: '3', children: [{}] }, {}], [{ count: 3, children: [{ id: '' }] }]],
  [parseRankedBooks, [{ book: a, rank: 9 }, a, { book: {} }, { book: b }], [{ rank: 9 }, { rank: 2 }]],
  [parseRankingPreviews, [{ rankings: [{ book: a }] }, { key: 'hot' }, {}], [{ books: [{ rank: 1 }] }, { key: 'hot' }]],
  [
    parseLevelCounts,
    [{ level: 'x', count: 5 }, { level: '2', count: 8 }, { level: 7 }],
    [{ cefr: 'B1', count: 8 }, { cefr: '' }],
  ],
])('%o keeps what it can use', (parse, json, expected) => {
  // The leading null must be skipped by each parser without shifting ranks.
  expect(parse([null, ...json])).toMatchObject(expected);
  expect(parse({})).toEqual([]);
});

test('hot keywords are trimmed texts, whatever they came as', () => {
  expect(parseHotKeywords({ keywords: [{ text: ' Emma ' }, 'x', { text: ' ' }, { text: 1984 }] })).toEqual([
    'Emma',
    '1984',
  ]);
});

// The first two rows share a title, so it is the key or id that decides. A ranking key counts even
// when it is empty.
test.each<[BrowseQuery, string]>([
  [{ title: '书单', rankingKey: '' }, 'rankings'],
  [{ title: '书单', collectionId: '1' }, 'collection'],
  [{ title: '作者', author: '1' }, 'author'],
  [{ title: '分类' }, 'categories'],
  [{ title: '分类', category: '1' }, 'books'],
])('%j opens the page of %s', (query, target) => expect(browseTarget(query)).toBe(target));
