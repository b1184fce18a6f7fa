import { expect, test } from 'vitest';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { Sections } from '../place/sections.ts';
import { TocPages } from './toc_pages.ts';

test('a count that comes while entries are searched for is the one that the answer is made of', async () => {
  const answers: unknown[] = [];
  let found = () => {};
  const context = {
    generations: { sameLayout: () => () => true },
    events: { emit: ({ pages }: { pages: unknown }) => answers.push(pages) },
  };
  const contents = { entries: [{ href: 'a.xhtml' }, { href: 'a.xhtml#b' }], sections: [0, 0] };
  const sections = {
    spec: { signature: '' },
    isRead: () => true,
    // Holds the search open until the test calls `found`, and notes no pages.
    inspect: () => new Promise<void>((resolve) => (found = resolve)),
  };
  const pages = new TocPages(
    context as unknown as EngineContext,
    { contents } as unknown as OpenBook,
    sections as unknown as Sections,
  );
  const searching = pages.request({ prefix: [0], total: 5 });
  await pages.request({ prefix: [3], total: 8 });
  found();
  await searching;
  // One answer for two requests. The first entry is 3 + 0 + 1 = 4 from the second count, where the
  // first would give 1; the fragment was not found.
  expect(answers).toEqual([[4, undefined]]);
});
