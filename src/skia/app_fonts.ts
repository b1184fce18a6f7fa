import type { CanvasKit } from 'canvaskit-wasm';
import { FontBook, type FontReader } from './font_book.ts';
import { skia } from './skia.ts';

let shared: { readonly fonts: FontBook; readonly library: CanvasKit } | undefined;

/** Says where the app's font files are, once the library has started. */
export function startFonts(read: FontReader): void {
  if (shared?.library !== skia()) shared = { fonts: new FontBook(read), library: skia() };
}

/** The font book of every text. Never disposed: it goes with the library. */
export function appFonts(): FontBook {
  if (!shared) throw new Error('The fonts are not started yet.');
  return shared.fonts;
}
