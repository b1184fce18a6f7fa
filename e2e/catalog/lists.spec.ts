/*
 * Checks the catalogue's lists from the store page, where each test begins. Long lists keep only
 * some rows in the page, so whole lists are counted by scrolling and collecting keys, and short
 * ones by their rows directly. Where the real data would not bring about a case, the test answers
 * or aborts the call itself.
 */
import type { Page } from '@playwright/test';
import { expect, test, top } from '../testing/app.ts';
import { call, reply, startCatalog, tap } from './catalog.ts';

const rows = (page: Page) => top(page).getByTestId(/^book-row/);

/** Scrolls on until so many books have come by: only the rows near the screen are in the page. */
async function expectBooks(page: Page, count: number): Promise<void> {
  // Rows leave the page again as the list moves on, so their keys are collected over the rounds; a
  // row met twice counts once.
  const seen = new Set<string | null>();
  const lookFurther = async () => {
    const keys = await rows(page).evaluateAll((shown) => {
      shown.at(-1)?.scrollIntoView();
      return shown.map((row) => row.getAttribute('data-testid'));
    });
    for (const key of keys) seen.add(key);
    return seen.size;
  };
  // The number seen only grows. If it passes the count, it can't come back to it, and the poll
  // fails when its time is up.
  await expect.poll(lookFurther, { intervals: [100], timeout: 15_000 }).toBe(count);
}

test.beforeEach(async ({ page }) => {
  await startCatalog(page);
  await tap(page, 'search-bar-store');
});

test('books are narrowed by chips and filters, which can all be taken back', async ({ page }) => {
  await tap(page, 'home-lang-all');
  await tap(page, 'store-entry-new');
  await expectBooks(page, 36);

  const choose = async (filter: string, value: string) => {
    await tap(page, `filter-${filter}`);
    await tap(page, `filter-option-${filter}-${value}`);
  };
  await choose('lang', 'fr');
  await expect(rows(page)).toHaveCount(4);
  await choose('lang', 'de');
  await choose('category', 'mystery');
  // One pattern in a list also means exactly one row. German has taken the place of French here,
  // and was not added to it.
  await expect(rows(page)).toHaveText([/Der Junge/]);
  await choose('words', 'l');
  await page.getByRole('button', { name: 'Clear filters' }).click();
  await expect(rows(page).first()).toBeInViewport();
  await expect(page.getByTestId('filter-lang')).toHaveText('Language');

  await tap(page, 'filter-level');
  // Back closes the open filter and leaves the list where it is; the next step then leaves the
  // list.
  await page.goBack();
  await expect(page.getByTestId('filter-scrim')).toBeHidden();
  await tap(page, 'page-back');
  await tap(page, 'store-category-fable');
  await expect(top(page).getByRole('heading')).toHaveText("Children's Literature");
  await expect(rows(page)).toHaveCount(7);

  // Lying on its side, the phone has less room than the grey blocks take.
  await page.setViewportSize({ width: 844, height: 390 });
  await rows(page).last().scrollIntoViewIfNeeded();
  await tap(page, 'browse-chip-all');
  // The list was at its end, so a new choice has to bring it back to the top.
  await expect(rows(page).first()).toBeInViewport({ ratio: 0.9 });
  await expectBooks(page, 20);
});

test('authors beyond the first page come though nothing scrolls', async ({ page }) => {
  await page.setViewportSize({ width: 430, height: 932 });
  await page.route(call('authors'), (route) => {
    // Page 1 gives from = 0 and authors 1 to 21; page 2 gives from = 21 and authors 22 to 25,
    // which makes the total of 25.
    const from = (Number(new URL(route.request().url()).searchParams.get('page')) - 1) * 21;
    const list = Array.from({ length: from === 0 ? 21 : 4 }, (_, i) => ({ id: from + i + 1, name: 'A', works: 1 }));
    return route.fulfill(reply({ list, total: 25 }));
  });
  await tap(page, 'store-entry-author');
  // Nothing here scrolls, so the second page has to be asked for by the list itself.
  await expect(top(page).getByTestId(/^author-/)).toHaveCount(25);
});

test('a book list shows its notes, an author all works; both try again after a failure', async ({ page }) => {
  await page.route(call('collections/first-books'), (route) => route.abort(), { times: 1 });
  await tap(page, 'collection-first-books');
  await tap(page, 'error-retry');
  await expect(rows(page)).toHaveCount(4);
  await expect(page.getByText('最短的一本，从它开始。')).toBeVisible();
  await tap(page, 'page-back');

  // The call succeeds but names no author, and the page has to treat that as a failure and offer
  // another try.
  await page.route(call('authors/aesop'), (route) => route.fulfill(reply({ books: [] })), { times: 1 });
  await tap(page, 'store-entry-author');
  await tap(page, 'author-aesop');
  await tap(page, 'error-retry');
  await tap(page, 'author-all-works');
  // Bound to this route, because the author's own page beneath may hold rows with the same test
  // ids.
  await expect(page.locator('[data-route="/author-works"]').getByTestId(/^book-row/)).toHaveCount(4);
});
