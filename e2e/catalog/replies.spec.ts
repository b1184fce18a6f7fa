/*
 * Puts the catalogue's lists through the replies that go wrong: lost, late, empty and overtaken. A
 * table says how to reach each list and what it shows, and one routine runs the same sequence over
 * all its entries. The tests hold a call, look at the page while it waits, and then decide its
 * fate, so no check depends on how fast the service is. The order of holding and releasing is the
 * point of each test.
 */
import type { Page, Route } from '@playwright/test';
import { expect, test, top } from '../testing/app.ts';
import { holdNext, reply, startCatalog, tap } from './catalog.ts';

interface List {
  /**
   * The path of the call, which has to match exactly; it doesn't include the query.
   */
  readonly name: string;
  /** The keys that lead to it. */
  readonly way: readonly string[];
  /**
   * Matches the test ids of the list's entries on the topmost page.
   */
  readonly item: RegExp;
  /** The reply without anything in it, where that is no page of a list. */
  readonly empty?: unknown;
  /**
   * A text that must show after the empty reply; without it, only the absence of entries, skeleton
   * and error is checked.
   */
  readonly saysThen?: string;
}

const row = /^book-row/;
const noMatch = 'No books match these filters';
/**
 * Each way starts at the home and its last key is the one that asks for the list. The keys before
 * it only lead there, and each key opens one page.
 */
const lists: Readonly<Record<string, readonly List[]>> = {
  'the store and its entries': [
    { name: 'discover/store', way: ['search-bar-store'], item: /^store-category-/, empty: {}, saysThen: 'Rankings' },
    { name: 'categories', way: ['home-categories-all'], item: /^category-/, empty: [] },
    { name: 'books', way: ['home-level-1'], item: row, saysThen: noMatch },
    { name: 'rankings', way: ['search-bar-store', 'store-entry-ranking'], item: row, empty: [] },
    { name: 'rankings/hot', way: ['home-ranking-hot'], item: row },
  ],
  'book lists and authors': [
    { name: 'collections', way: ['home-collections-more'], item: /^collection-/ },
    {
      name: 'collections/first-books',
      way: ['collection-first-books'],
      item: row,
      empty: { collection: { id: 'first-books' }, books: [] },
      saysThen: 'No books yet',
    },
    { name: 'authors', way: ['home-authors-more'], item: /^author-/ },
    {
      name: 'authors/aesop',
      way: ['author-aesop'],
      item: row,
      empty: { author: { id: 'aesop' } },
      saysThen: '0 books',
    },
    { name: 'books', way: ['author-aesop', 'author-all-works'], item: row, saysThen: noMatch },
  ],
};

/** Passes a held call on, and waits until the page has had a frame to show its reply. */
async function answer(page: Page, held: Route, data?: unknown): Promise<void> {
  // Without data the service answers; with data the test does, and the service is never asked.
  await (data === undefined ? held.continue() : held.fulfill(reply(data)));
  // There is no response if the request failed, hence the optional call. Otherwise this waits for
  // the whole body.
  await (await held.request().response())?.finished();
  // The first callback runs before a frame is drawn and the second before the next one, so one
  // frame has passed in between.
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
}

/** `open` and `openAgain` each ask for the list while nothing of it shows. */
async function expectAllReplies(
  page: Page,
  list: Omit<List, 'way'>,
  open: () => Promise<void>,
  openAgain: typeof open,
) {
  // The default claims 99 entries but brings none: the list has to end there and not wait for the
  // rest. A list whose reply has another shape gives its own.
  const { name, item, empty = { list: [], total: 99 }, saysThen } = list;
  const [items, skeleton] = [top(page).getByTestId(item), top(page).getByRole('progressbar')];
  // The lost reply has to come first, because the late one is asked for with the retry button that
  // it brings up.
  await (await holdNext(page, name, open)).abort();
  const late = await holdNext(page, name, () => tap(page, 'error-retry'));
  await expect(skeleton).toBeVisible();
  await late.continue();
  await expect(items.first()).toBeVisible();

  const last = await holdNext(page, name, openAgain);
  await expect(skeleton).toBeVisible();
  await last.fulfill(reply(empty));
  // Nothing may be left of any of the three: no skeleton still waiting, no entry, no error.
  await expect(skeleton.or(items).or(top(page).getByRole('alert'))).toHaveCount(0);
  if (saysThen) await expect(top(page).getByText(saysThen)).toBeVisible();
}

test.use({ reducedMotion: 'reduce' });
test.beforeEach(({ page }) => startCatalog(page));

for (const [group, members] of Object.entries(lists)) {
  test(`${group}: a lost reply is tried again, a late one waited for, an empty one ends the list`, async ({ page }) => {
    for (const { way, ...list } of members) {
      await test.step(`${list.name} by ${way.at(-1)}`, async () => {
        for (const key of way.slice(0, -1)) await tap(page, key);
        const open = () => tap(page, way.at(-1)!);
        // Going back and in again makes the page ask anew, so the entries from the reply before
        // are not in the way.
        await expectAllReplies(page, list, open, () => tap(page, 'page-back').then(open));
        // One step back for each key: the ranking is reached by two keys and left by two, which
        // puts the next list's way at the home again.
        for (const _ of way) await tap(page, 'page-back');
      });
    }
  });
}

test('the home has the same three answers, and its recommendations stay until others have come', async ({ page }) => {
  const first = page.getByTestId(/^book-tile/).first();
  const before = (await first.getAttribute('data-testid'))!;
  const showMore = () => holdNext(page, 'discover/recommend', () => tap(page, 'home-recommend-refresh'));
  await (await showMore()).abort();
  const late = await showMore();
  await expect(first).toHaveAttribute('data-testid', before);
  await late.continue();
  await expect(first).not.toHaveAttribute('data-testid', before);
  await answer(page, await showMore(), { books: [] });
  // An empty reply brings back the tile that was first at the start, not the one shown just
  // before.
  await expect(first).toHaveAttribute('data-testid', before);

  const choose = (lang: string) => () => tap(page, `home-lang-${lang}`);
  // Two languages not yet opened, so that neither has anything to show while its call is held.
  await expectAllReplies(page, { name: 'discover/home', item: /^book-tile/, empty: {} }, choose('fr'), choose('es'));
});

test('a search needs neither the trending books nor suggestions, and takes none for an earlier text', async ({
  page,
}) => {
  const open = () => holdNext(page, 'search/hot', () => tap(page, 'search-bar'));
  const type = (text: string) =>
    holdNext(page, 'search/suggest', () => top(page).getByTestId('search-input').fill(text));
  const offers = top(page).getByTestId(/^search-(hot|suggest)-\d/);
  // Both a lost reply and one without content must pass unnoticed: no offers, no error, and the
  // search still works.
  for (const fail of [(held: Route) => held.abort(), (held: Route) => answer(page, held, {})]) {
    await fail(await open());
    await expect(offers.or(top(page).getByRole('alert'))).toHaveCount(0);
    await fail(await type('snow'));
    await expect(offers.or(top(page).getByRole('alert'))).toHaveCount(0);
    await tap(page, 'search-submit');
    await expect(top(page).getByTestId('search-result-book-101')).toBeVisible();
    await page.goBack();
  }

  await answer(page, await open());
  // Shows that offers do appear when the reply has some, without which the zero counts above would
  // say little.
  await expect(offers.first()).toBeVisible();
  const overtaken = await type('snow');
  await answer(page, await type('soup'));
  // The reply for the earlier text comes last on purpose; the offers have to stay those for
  // "soup".
  await answer(page, overtaken);
  await expect(offers).toHaveText([/Stone Soup/]);
});

test('a reply that a later choice has overtaken changes nothing', async ({ page }) => {
  const choices = [
    { entry: 'home-ranking-hot', name: 'rankings/new', first: 'ranking-tab-new', second: 'ranking-tab-short' },
    { entry: 'home-level-1', name: 'books', first: 'browse-chip-2', second: 'browse-chip-3' },
  ];
  for (const { entry, name, first, second } of choices) {
    const rows = top(page).getByTestId(row);
    await tap(page, entry);
    await expect(rows.first()).toBeVisible();
    // Only the first choice's call is held. The second passes, fills the list, and is then
    // followed by the older reply.
    const overtaken = await holdNext(page, name, () => tap(page, first));
    await tap(page, second);
    await expect(rows.first()).toBeVisible();
    const shown = await rows.first().getAttribute('data-testid');
    await answer(page, overtaken);
    await expect(rows.first()).toHaveAttribute('data-testid', shown!);
    await tap(page, 'page-back');
  }
});
