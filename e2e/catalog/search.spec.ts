/*
 * Checks the search from typing to the end of a long list of hits. Each test begins on the search
 * page with an empty field. The first goes through suggestions, history and filters with the real
 * service; the others lose, hold or make up replies to the search call. Scrolling is done by
 * setting the list's offset, because that is what makes it ask for further pages.
 */
import type { Page } from '@playwright/test';
import { expect, test, top } from '../testing/app.ts';
import { call, holdNext, reply, startCatalog, tap } from './catalog.ts';

/**
 * One existing cover serves all the made-up hits, so that their pictures can really be drawn.
 */
const cover = '/api/app/v1/books/101/cover';
const hits = (page: Page) => page.getByTestId(/^search-result-book-/);

async function search(page: Page, query: string): Promise<void> {
  await page.getByTestId('search-input').fill(query);
  await page.keyboard.press('Enter');
}

/**
 * Moves the element right after the header. The browser limits the offset to the list's height, so
 * 1e6 means its end.
 */
const scrollTo = (page: Page, offset: number) =>
  page
    .getByTestId('nav-search')
    .locator('header + div')
    .evaluate((list, to) => void (list.scrollTop = to), offset);

test.beforeEach(async ({ page }) => {
  await startCatalog(page);
  await tap(page, 'search-bar');
});

test('from a suggestion to the book, from the history to results, through a filter and back', async ({ page }) => {
  const field = page.getByTestId('search-input');
  await expect(field).toBeFocused();
  await page.keyboard.type('SNOW');
  // The mark keeps the title's own spelling, though the text was typed in capitals.
  await expect(page.getByTestId('search-suggest-0').locator('mark')).toHaveText('Snow');
  await tap(page, 'search-suggest-0');
  await expect(top(page).getByText('The Snow Queen').last()).toBeVisible();
  await page.goBack();
  await tap(page, 'search-input-clear');
  await tap(page, 'search-history-0');
  await expect(hits(page)).toContainText(['The Snow Queen']);
  await expect(field).not.toBeFocused();

  await tap(page, 'filter-lang');
  await page.goBack();
  await expect(page.getByTestId('filter-scrim')).toHaveCount(0);
  await tap(page, 'filter-lang');
  await tap(page, 'filter-option-lang-es');
  await expect(page.getByText('No matching books')).toBeVisible();
  // The message doesn't stand alone: five books are still shown with it.
  await expect(hits(page)).toHaveCount(5);

  await tap(page, 'search-input-clear');
  await tap(page, 'search-history-clear');
  await page.getByRole('dialog').getByRole('button', { name: 'Clear' }).click();
  await expect(page.getByTestId('search-history-0')).toHaveCount(0);
});

test('a lost first page is an error, a late one is waited for, and a lost further one keeps the books', async ({
  page,
}) => {
  await page.route(call('search'), (route) => route.abort(), { times: 1 });
  await search(page, 'a');
  await expect(page.getByTestId('error-retry')).toBeVisible();
  const late = await holdNext(page, 'search', () => tap(page, 'error-retry'));
  await expect(top(page).getByRole('progressbar')).toBeVisible();
  await late.continue();
  await expect(hits(page).first()).toBeVisible();

  // A flag and not a single use, because the list may ask more than once while it stands at its
  // end; all those calls have to fail until the retry.
  let isLost = true;
  await page.route(call('search'), (route) => (isLost ? route.abort() : route.continue()));
  await scrollTo(page, 1e6);
  await expect(top(page).getByRole('alert')).toBeVisible();
  // The books already loaded stay, and so does the place in the list.
  await expect(hits(page).last()).toBeInViewport();
  const last = await hits(page).last().getAttribute('data-testid');
  isLost = false;
  await top(page).getByRole('alert').getByRole('button').click();
  await expect(hits(page).last()).not.toHaveAttribute('data-testid', last!);
});

test('1,000 hits follow each other without a gap, and only those near the screen are kept', async ({ page }) => {
  test.slow();
  await page.route(call('search'), (route) => {
    // Page 1 holds hits 0 to 19 and page 50 holds 980 to 999.
    const first = (Number(new URL(route.request().url()).searchParams.get('page')) - 1) * 20;
    const list = Array.from({ length: 20 }, (_, i) => ({ id: first + i, title: 'Hit', cover_url: cover }));
    return route.fulfill(reply({ books: { list, total: 1000 } }));
  });
  await search(page, 'hit');
  await tap(page, 'search-tab-books');
  const hit = (id: number) => page.getByTestId(`search-result-book-${id}`);
  const { y, height } = (await hit(0).boundingBox())!;
  // Each jump to the end can only reach what has been loaded, so it is repeated until the last hit
  // has come.
  await expect(async () => {
    await scrollTo(page, 1e6);
    expect(await hit(999).count()).toBe(1);
  }).toPass({ intervals: [20] });

  for (const id of [990, 505, 0]) {
    // All rows are taken to be as high as the first. At an offset of 505 times that height, hit
    // 505 has to stand where hit 0 stood at the start, to within half a pixel; a gap or a wrong
    // height would add up on the way.
    await scrollTo(page, id * height);
    await expect(hit(id).locator('canvas')).toBeInViewport();
    expect((await hit(id).boundingBox())!.y).toBeCloseTo(y, 0);
    // Polled because rows left behind may go a little later than the new ones come.
    await expect.poll(() => hits(page).count()).toBeLessThanOrEqual(40);
  }
});
