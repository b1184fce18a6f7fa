import { FontBook, type FontReader } from './font_book.ts';

let shared: FontBook | undefined;

/** Says where the app's font files are; once, after the library started. */
export function startFonts(read: FontReader): void {
  shared ??= new FontBook(read);
}

/** The font book of every text. Never disposed. */
export function appFonts(): FontBook {
  if (!shared) throw new Error('The fonts are not started yet.');
  return shared;
}
