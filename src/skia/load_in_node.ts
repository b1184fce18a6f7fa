import { readFile } from 'node:fs/promises';
import { startFonts } from './app_fonts.ts';
import { loadSkia } from './skia.ts';

const fonts = new URL('../../assets/fonts/', import.meta.url);

/** For tests and tools: starts the library with the project's fonts. */
export async function loadSkiaInNode(): Promise<void> {
  await loadSkia();
  startFonts((file) => readFile(new URL(file, fonts)));
}
