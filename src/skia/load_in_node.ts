import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { startFonts } from './app_fonts.ts';
import { loadSkia } from './skia.ts';

/** For tests and tools: starts the library with the project's fonts. */
export async function loadSkiaInNode(): Promise<void> {
  await loadSkia();
  const folder = findFonts(dirname(fileURLToPath(import.meta.url)));
  startFonts((file) => readFile(join(folder, file)));
}

/** A bundled tool runs from another place of the project than its source. */
function findFonts(from: string): string {
  const folder = join(from, 'assets', 'fonts');
  if (existsSync(join(folder, 'fonts.json'))) return folder;
  if (dirname(from) === from) throw new Error('The folder assets/fonts is missing.');
  return findFonts(dirname(from));
}
