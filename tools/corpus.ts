import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const folder = fileURLToPath(new URL('../../shared/corpus', import.meta.url));

/** Real and broken books beside the checkout; undefined where they are missing, and tests that need them skip. */
export const corpus = existsSync(folder) ? folder : undefined;

export function corpusBook(path: string): Uint8Array<ArrayBuffer> {
  return new Uint8Array(readFileSync(join(corpus!, path)));
}
