/*
 * Checks the order and visibility of contents rows, and the shortening of bookmark labels. Each
 * case changes a few inputs of one small tree, and the resulting rows are written as a single
 * string: a plus marks an entry that can collapse, small letters are bookmarks and "here" is the
 * current position.
 */
import { expect, test } from 'vitest';
import { Bookmark } from '../../../data/notes/bookmark.ts';
import { bookmarkSnippet, type ContentsInput, contentsRows, type TocBookmark } from './contents_rows.ts';

// Ids are not places in the list.
const entries = [0, 1, 2, 1, 0].map((depth, index) => ({ id: index + 10, label: 'ABCDE'[index]!, href: '', depth }));

/**
 * A larger step lies later in the book. Without a step the position can't be parsed, and then the
 * time decides the place.
 */
function mark(id: string, tocId: number | undefined, step?: number, time = 0): TocBookmark {
  const cfi = step === undefined ? 'broken' : `epubcfi(/6/2!/4/${step}/1:0)`;
  return { bookmark: new Bookmark(id, cfi, '', new Date(time), ''), tocId, page: undefined };
}

// In the case of mixed positions, x and z sort by steps 4 and 10; y has no readable position and
// time 2, so it goes before z, the first newer one.
test.each<[string, Partial<ContentsInput>, string]>([
  ['only entries with deeper followers can collapse', {}, 'A+ B+ C D E'],
  ['a collapsed entry hides all that is deeper', { collapsed: new Set([10, 11]) }, 'A+ E'],
  ['it hides nothing beside it', { collapsed: new Set([11, 13]) }, 'A+ B+ D E'],
  [
    'bookmarks and the position go with a hidden entry',
    { collapsed: new Set([11]), bookmarks: [mark('b', 11, 2), mark('c', 12, 2)], currentRowUnder: 12 },
    'A+ B+ b D E',
  ],
  ['bookmarks of no entry come first', { bookmarks: [mark('y', 2, 4), mark('x', undefined, 2)] }, 'x y A+ B+ C D E'],
  [
    'bookmarks go by position, unreadable ones by age, and the position last',
    { bookmarks: [mark('z', 14, 10, 3), mark('y', 14, undefined, 2), mark('x', 14, 4, 1)], currentRowUnder: 14 },
    'A+ B+ C D E x y z here',
  ],
  [
    'the position stands for the bookmark that it added',
    { bookmarks: [mark('x', 10, 2)], addedBookmarkId: 'x', currentRowUnder: 10 },
    'A+ here B+ C D E',
  ],
])('%s', (_, input, expected) => {
  const plain = { entries, bookmarks: [], collapsed: new Set<number>() };
  // The case's input is spread last so that it overrides the defaults.
  const rows = contentsRows({ ...plain, currentRowUnder: undefined, addedBookmarkId: undefined, ...input });
  const names = rows.map((row) => {
    if (row.kind === 'entry') return row.entry.label + (row.hasChildren ? '+' : '');
    return row.kind === 'bookmark' ? row.mark.bookmark.id : 'here';
  });
  expect(names.join(' ')).toBe(expected);
});

test.each([
  ['Chapter 1 · 12% · Call me · maybe', 'Call me · maybe'],
  ['12% · Call me', 'Call me'],
  ['Chapter 1 · 12%', 'Chapter 1 · 12%'],
  ['Chapter 1 · Call me', 'Chapter 1 · Call me'],
  ['12% · ', ''],
])('the label "%s" shows as "%s"', (label, snippet) => {
  // A percentage counts only with a part after it. "12% · " has an empty one, hence the empty
  // snippet, while "Chapter 1 · 12%" has none and stays whole.
  expect(bookmarkSnippet(label)).toBe(snippet);
});
