import { FontBook, type FontReader } from './font_book.ts';

let shared: FontBook | undefined;

/** Says where the app's font files are, once the library has started. */
export function startFonts(read: FontReader): void {
  shared ??= new FontBook(read);
}

/** Those of another library, together with which they come. */
export function replaceFonts(fonts: FontBook): void {
  shared = fonts;
}

/** The font book of every text. Never disposed: it goes with the library. */
export function appFonts(): FontBook {
  if (!shared) throw new Error('The fonts are not started yet.');
  return shared;
}
