import type { LibraryBook } from '../../../data/library/library_book.ts';

const accented = /[à-åçè-ïñ-öù-ýÿ]/g;

/** Small letters without the accents of Latin-1; each letter stays one letter, so that places in the text hold. */
export function foldSearchChars(text: string): string {
  return text.toLowerCase().replace(accented, (letter) => letter.normalize('NFD')[0]!);
}

export function foldSearch(text: string): string {
  return foldSearchChars(text.trim());
}

export function matchesShelfQuery({ title, titleZh, author }: LibraryBook, query: string): boolean {
  const folded = foldSearch(query);
  return folded !== '' && [title, titleZh, author].some((text) => foldSearch(text).includes(folded));
}

export function matchShelfBooks(books: readonly LibraryBook[], query: string): LibraryBook[] {
  return books.filter((book) => matchesShelfQuery(book, query));
}

/** A text cut around the query's first occurrence; none when it doesn't occur. */
export function splitAtQuery(text: string, query: string): [before: string, found: string, after: string] | undefined {
  const folded = foldSearch(query);
  const start = foldSearchChars(text).indexOf(folded);
  const end = start + folded.length;
  if (folded === '' || start < 0 || end > text.length) return undefined;
  return [text.slice(0, start), text.slice(start, end), text.slice(end)];
}
