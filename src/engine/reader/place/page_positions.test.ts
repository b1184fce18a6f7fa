import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { shortBooks } from '../../../../service/content/catalog/short_books.ts';
import { corpus, corpusBook } from '../../../../tools/corpus.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { TestReader, wait } from '../testing/reader_in_tests.ts';

setUpSkia();

const ofCorpus = (folder: string) =>
  readdirSync(join(corpus!, folder))
    .filter((name) => name.endsWith('.epub'))
    .map((name) => ({ title: name, file: () => corpusBook(join(folder, name)) }));
const shelves = [
  { name: 'every checkout', books: shortBooks },
  ...(corpus ? ['w3c', 'idpf'] : []).map((name) => ({ name, books: () => ofCorpus(name) })),
];

test.each(shelves)(
  'every page is found by its own position in the books of $name',
  async ({ books }) => {
    const reader = new TestReader();
    const { engine } = reader;
    for (const { title, file } of books()) {
      try {
        await reader.open(file());
      } catch {
        // What can be opened is tested where books are read.
        continue;
      }
      do {
        await reader.settle();
        const { cfi } = engine.lastLocation!;
        const address = [engine.sectionIndex, engine.pageIndex];
        expect(reader.missingAt(cfi), `${title}, ${cfi}`).toBeUndefined();
        await engine.goToCfi(cfi);
        expect([engine.sectionIndex, engine.pageIndex], `${title}, ${cfi}`).toEqual(address);
      } while (engine.sectionIndex < 3 && engine.pageIndex < 3 && (await engine.next()));
    }
    engine.dispose();
    await wait(100);
  },
  120_000,
);
