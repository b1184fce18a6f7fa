import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Real and broken books beside the checkout; undefined where they are missing, and tests that need them skip. */
export const corpus: string | undefined = [process.cwd(), fileURLToPath(new URL('..', import.meta.url))]
  .map((folder) => join(folder, '..', 'shared', 'corpus'))
  .find((folder) => existsSync(folder));

export function corpusBook(path: string): Uint8Array<ArrayBuffer> {
  return new Uint8Array(readFileSync(join(corpus!, path)));
}
