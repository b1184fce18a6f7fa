import wasmUrl from 'canvaskit-wasm/bin/canvaskit.wasm?url';
import { logFailure } from '../common/debug_log.ts';
import { untouchedFor } from '../platform/untouched.ts';
import { appFonts, replaceFonts, startFonts } from './app_fonts.ts';
import { FontBook } from './font_book.ts';
import { loadSkia, replaceSkia, startSkia } from './skia.ts';

const fontUrls = import.meta.glob<string>('../../assets/fonts/*.woff2', {
  query: '?url',
  import: 'default',
  eager: true,
});

async function fetchFont(file: string): Promise<Uint8Array> {
  const response = await fetch(fontUrls[`../../assets/fonts/${file}`]!);
  if (!response.ok) throw new Error(`The font ${file} could not be read (${response.status}).`);
  return new Uint8Array(await response.arrayBuffer());
}

/** Without its letters a text shows boxes as long as it is open: one broken request must not be the end. */
const readFont = (file: string) => fetchFont(file).catch(() => fetchFont(file));

/** Starts the library, and begins to read the fonts that nearly every book needs. Call it early, while the app shows. */
export async function loadSkiaInBrowser(): Promise<void> {
  await loadSkia(wasmUrl);
  startFonts(readFont);
  const latin = Array.from({ length: 95 }, (_, i) => 32 + i);
  const styles = [false, true].map((italic) => ({ names: ['serif'], bold: false, italic }));
  // A text that needs them waits for them, or tries again.
  appFonts()
    .load(appFonts().plan(latin, styles, '').files)
    .catch(logFailure('Fonts were not read ahead'));
}

/**
 * Starts another library beside the present one, and reads the fonts into it that the last books needed. Each step
 * holds the page up, and waits until nobody touches it. The answer puts the new library in the other's place.
 */
export async function startNextSkiaInBrowser(signal: AbortSignal): Promise<() => void> {
  const library = await startSkia(wasmUrl);
  const fonts = new FontBook(readFont, library);
  for (const file of appFonts().lastUsed) {
    await untouchedFor(100);
    if (signal.aborted) break;
    // A text that needs it tries again.
    await fonts.loadAhead(file).catch(logFailure('A font was not read ahead'));
  }
  return () => {
    replaceSkia(library);
    replaceFonts(fonts);
  };
}
