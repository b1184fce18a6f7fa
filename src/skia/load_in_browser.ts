import wasmUrl from 'canvaskit-wasm/bin/canvaskit.wasm?url';
import { logFailure } from '../common/debug_log.ts';
import { appFonts, startFonts } from './app_fonts.ts';
import { loadSkia, startNextSkia } from './skia.ts';

const fontUrls = import.meta.glob<string>('../../assets/fonts/*.woff2', {
  query: '?url',
  import: 'default',
  eager: true,
});

/** Starts the library, and begins to read the fonts that nearly every book needs. Call it early, while the app shows. */
export async function loadSkiaInBrowser(): Promise<void> {
  await loadSkia(wasmUrl);
  startFonts(async (file) => {
    const response = await fetch(fontUrls[`../../assets/fonts/${file}`]!);
    if (!response.ok) throw new Error(`The font ${file} could not be read (${response.status}).`);
    return new Uint8Array(await response.arrayBuffer());
  });
  const latin = Array.from({ length: 95 }, (_, i) => 32 + i);
  const styles = [false, true].map((italic) => ({ names: ['serif'], bold: false, italic }));
  // A text that needs them waits for them, or tries again.
  appFonts()
    .load(appFonts().plan(latin, styles, '').files)
    .catch(logFailure('Fonts were not read ahead'));
}

/** As `startNextSkia`, with the fonts. */
export async function startNextSkiaInBrowser(): Promise<() => Promise<void>> {
  const takeOver = await startNextSkia(wasmUrl);
  return () => {
    takeOver();
    return loadSkiaInBrowser();
  };
}
