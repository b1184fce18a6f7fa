/*
 * Opens a small book in a real engine and compares the counted page numbers with those met by
 * turning every page. One test plants wrong counts in the cache, the other makes the counting
 * itself wrong; in both, the numbers must end up matching the pages.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { testBook } from '../../book/testing/test_book.ts';
import { LayoutEngine } from '../../layout/layout_engine.ts';
import { WholeBookPagesCache } from '../caches/whole_book_pages_cache.ts';
import { TestReader, wait } from '../testing/reader_in_tests.ts';

setUpSkia();

const chapter = `<p>${'Some words fill the page. '.repeat(80)}</p>`;
/**
 * The sixth section is not linear, so the book also has a part outside the main order.
 */
const book = testBook([...Array.from({ length: 5 }, () => chapter), { body: chapter, linear: false }]);

let reader: TestReader;

afterEach(async () => {
  reader.engine.dispose();
  WholeBookPagesCache.clearMemory();
  vi.restoreAllMocks();
  await wait(20);
});

/** What the pages say, from the first to the last. */
async function numbers(): Promise<string[]> {
  const { engine } = reader;
  const seen: string[] = [];
  // Reads before turning, so the first page is included; the loop ends when `next` finds no
  // further page.
  do {
    await reader.settle();
    seen.push(`${engine.currentBookPage} / ${engine.bookPageTotal}`);
  } while (await engine.next());
  return seen;
}

test('a stored count that no longer fits is made anew', async () => {
  reader = new TestReader();
  const { engine } = reader;
  await reader.open(book);
  await reader.count();
  const total = engine.bookPageTotal!;
  const cache = new WholeBookPagesCache();
  const { prefix } = (await cache.load('book', engine.layoutSignature))!;
  const tooFew = { total: 5, prefix: [0, 1, 2, 3, 4, 5] };
  // Only the total is wrong here, by one; the prefix is the right one.
  const withPartsAside = { total: total + 1, prefix };
  for (const stale of [tooFew, withPartsAside]) {
    await cache.save('book', engine.layoutSignature, stale);
    await reader.open(book);
    // Waits until the planted total is given up, as the count awaited next should be the new one.
    while (engine.bookPageTotal === stale.total) await wait(5);
    await reader.count();
    expect(await numbers()).toEqual(Array.from({ length: total }, (_, i) => `${i + 1} / ${total}`));
  }
});

test('where the count and the pages disagree, the pages are right, and nothing is counted twice', async () => {
  const { layOutAside } = LayoutEngine.prototype;
  const counted = vi.spyOn(LayoutEngine.prototype, 'layOutAside').mockImplementation(async function (
    this: LayoutEngine,
    ...args
  ) {
    const layout = await layOutAside.apply(this, args);
    // Each layout made aside loses its first page, so a section of three pages is counted as two.
    return layout && Object.defineProperty(layout, 'pages', { value: layout.pages.slice(1) });
  });
  reader = new TestReader();
  let calls: number | undefined;
  // Counted now, then stored.
  for (let i = 0; i < 2; i++) {
    await reader.open(book);
    await reader.count();
    // Keeps the first round's number of calls; the second round, with the count stored, must add
    // none.
    calls ??= counted.mock.calls.length;
    const seen = await numbers();
    // `parseInt` stops at the space, so "3 / 12" gives 3, and the pages must run 1, 2, 3 without
    // gaps or repeats.
    expect(seen.map((number) => Number.parseInt(number))).toEqual(seen.map((_, i) => i + 1));
    expect(seen.at(-1)).toBe(`${seen.length} / ${seen.length}`);
    // Leaves time for a late recount to show up in the calls.
    await reader.idle(100);
    expect(counted).toHaveBeenCalledTimes(calls);
  }
});
