/*
 * Checks which books of a library count as started copies of a work, and in which order they come.
 * `libraryOf` makes books that would pass, and a case changes only what it is about.
 * `resumableReads` is held to the same order and owner rule, without a work to match.
 */
import { expect, test } from 'vitest';
import { LibraryBook } from '../../data/library/library_book.ts';
import type { GuideItem } from '../../data/reading_guide/guide_item.ts';
import { resumableCopies, resumableReads } from './resumable_books.ts';

/**
 * Holds only the fields that the tests need, hence the cast. The empty German title must not match
 * a book whose own title is empty.
 */
const alice = {
  title: 'Alice’s Adventures',
  author: 'Lewis Carroll',
  language: 'en',
  localizations: new Map([
    ['zh-hans', { title: '爱丽丝' }],
    ['de', { title: '' }],
  ]),
} as unknown as GuideItem;

function libraryOf(...changes: Partial<LibraryBook>[]) {
  const started = { imported: true, onShelf: true, relPath: 'a.epub', fraction: 0.1 };
  // `change` is spread last so that it overrides the defaults of a started book.
  const books = changes.map(
    (change) => new LibraryBook({ title: alice.title, author: alice.author, ...started, ...change }),
  );
  return { books, ownerId: 'me', isRestored: true };
}

// The first case differs in apostrophe, capitals, spaces and language region, and still matches. A
// `cfi` counts as progress even at fraction 0.
test.each<[Partial<LibraryBook>, boolean]>([
  [{ title: "alice's  ADVENTURES", author: ' lewis carroll ', lang: 'en-GB' }, true],
  [{ title: '爱丽丝' }, true],
  [{ fraction: 0, cfi: 'epubcfi(/6/2)' }, true],
  [{ fraction: 0 }, false],
  [{ finishedAt: new Date(1) }, false],
  [{ relPath: '' }, false],
  [{ imported: false }, false],
  [{ lang: 'de' }, false],
  [{ author: 'Someone Else' }, false],
  [{ title: '' }, false],
])('%j is a copy to resume: %s', (change, resumable) => {
  expect(resumableCopies(libraryOf(change), 'me', alice)).toHaveLength(resumable ? 1 : 0);
});

// `done` was opened last but is finished, so it is left out. `c` was never opened and comes after
// `b`, although it was added later.
test('the last used come first, and nothing of another owner', () => {
  const library = libraryOf(
    { id: 'c', addedAt: new Date(1) },
    { id: 'b', addedAt: new Date(0), lastOpenedAt: new Date(1) },
    { id: 'done', lastOpenedAt: new Date(9), finishedAt: new Date(9) },
    { id: 'z', lastOpenedAt: new Date(2) },
  );
  expect(resumableCopies(library, 'me', alice).map(({ id }) => id)).toEqual(['z', 'b', 'c']);
  expect(resumableReads(library, 'me').map(({ id }) => id)).toEqual(['z', 'b', 'c']);
  expect([...resumableCopies(library, 'you', alice), ...resumableReads(library, 'you')]).toEqual([]);
});
