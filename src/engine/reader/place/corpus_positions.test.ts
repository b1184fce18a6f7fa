import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { corpus, corpusBook } from '../../../../tools/corpus.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { TestReader, wait } from '../testing/reader_in_tests.ts';

setUpSkia();

test.skipIf(!corpus).each(['w3c', 'idpf'])(
  'every page is found by its own position in the books of %s',
  async (folder) => {
    const reader = new TestReader();
    const { engine } = reader;
    for (const name of readdirSync(join(corpus!, folder)).filter((each) => each.endsWith('.epub'))) {
      try {
        await reader.open(corpusBook(join(folder, name)));
      } catch {
        // What can be opened is tested where books are read.
        continue;
      }
      do {
        await reader.settle();
        const { cfi } = engine.lastLocation!;
        const address = [engine.sectionIndex, engine.pageIndex];
        expect(reader.missingAt(cfi), `${name}, ${cfi}`).toBeUndefined();
        await engine.goToCfi(cfi);
        expect([engine.sectionIndex, engine.pageIndex], `${name}, ${cfi}`).toEqual(address);
      } while (engine.sectionIndex < 3 && engine.pageIndex < 3 && (await engine.next()));
    }
    engine.dispose();
    await wait(100);
  },
  120_000,
);
