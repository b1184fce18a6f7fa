/*
 * Picks out the imported books that an owner has started but not finished, either for the whole
 * library or for one guide item. Both ways go through the same filter on owner and book state. The
 * first leaves the order to recentReads, while the second matches language, author and title and
 * sorts by itself.
 */
import { normalizeBookLanguage } from '../../common/book_language.ts';
import type { LibraryBook } from '../../data/library/library_book.ts';
import type { LibraryController } from '../../data/library/library_controller.ts';
import { recentReads } from '../../data/reading/recent_reads.ts';
import type { GuideItem } from '../../data/reading_guide/guide_item.ts';

type Library = Pick<LibraryController, 'books' | 'ownerId' | 'isRestored'>;

/** The books that the owner is in the middle of, the last opened first. */
export function resumableReads(library: Library, owner: string | undefined): LibraryBook[] {
  return recentReads({ books: unfinishedImports(library, owner) });
}

/** The owner's started copies of one work, the last used first. */
export function resumableCopies(library: Library, owner: string | undefined, item: GuideItem): LibraryBook[] {
  const language = normalizeBookLanguage(item.language);
  // Without the check for undefined, a book whose language is equally unknown would count as a
  // match.
  if (!library.isRestored || language === undefined) return [];
  // Blank titles are dropped, or they would match books with a blank original title.
  const titles = [item, ...item.localizations.values()].map(({ title }) => matchingName(title)).filter(Boolean);
  // A book without either date counts as 0 and so sorts last.
  const activity = ({ lastOpenedAt, addedAt }: LibraryBook) => (lastOpenedAt ?? addedAt)?.getTime() ?? 0;
  return unfinishedImports(library, owner)
    .filter(
      (book) =>
        (book.cfi !== '' || book.fraction > 0) &&
        normalizeBookLanguage(book.lang) === language &&
        matchingName(book.author) === matchingName(item.author) &&
        titles.includes(matchingName(book.originalTitle)),
    )
    .sort((a, b) => activity(b) - activity(a) || (a.id < b.id ? -1 : 1));
}

/** None while the library still holds the books of the owner before. */
function unfinishedImports(library: Library, owner: string | undefined): LibraryBook[] {
  if (owner === undefined || library.ownerId !== owner) return [];
  return library.books.filter((book) => book.imported && book.onShelf && book.downloaded && !book.finishedAt);
}

/**
 * Makes typographic variants comparable: " Don’t  Panic " becomes "don't panic".
 */
function matchingName(text: string): string {
  return text.replace(/[‘’]/g, "'").replace(/[“”]/g, '"').trim().replace(/\s+/g, ' ').toLowerCase();
}
