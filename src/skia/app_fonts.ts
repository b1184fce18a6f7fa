import { FontBook, type FontReader } from './font_book.ts';

let reader: FontReader | undefined;
let shared: FontBook | undefined;

/** Says where the app's font files are; once, after the library started. */
export function startFonts(read: FontReader): void {
  if (reader) return;
  reader = read;
  shared = new FontBook(read);
}

/** The font book of every text but that of books with fonts of their own. Never disposed. */
export function appFonts(): FontBook {
  if (!shared) throw new Error('The fonts are not started yet.');
  return shared;
}

/** A font book with the same fonts for one book that brings more. Belongs to the caller, who disposes it. */
export function newBookFonts(): FontBook {
  if (!reader) throw new Error('The fonts are not started yet.');
  return new FontBook(reader);
}
