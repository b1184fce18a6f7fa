/*
 * Follows a book between its page and the reading screen, in both directions. Each test starts the
 * catalogue anew, finds its book through the search, and acts on the topmost page, since pages lie
 * over one another and can share test ids. The first test watches that a rating and the number of
 * reading screens stay right along the way; the second, that the page recovers, widens and links
 * on.
 */
import type { Page } from '@playwright/test';
import { signUp } from '../testing/accounts.ts';
import { expect, test, top } from '../testing/app.ts';
import { readThrough, showBars } from '../testing/reading_screen.ts';
import { call, startCatalog, tap } from './catalog.ts';

const face = (page: Page, kind: string) => top(page).getByTestId(`detail-rate-${kind}`);

async function openPageOf(page: Page, query: string, id: number): Promise<void> {
  await tap(page, 'search-bar');
  await page.getByTestId('search-input').fill(query);
  await page.keyboard.press('Enter');
  await tap(page, `search-result-book-${id}`);
}

/**
 * Needs the book's page on top. It waits for text and not just for the screen, since the text may
 * come much later.
 */
async function startReading(page: Page): Promise<void> {
  await tap(page, 'detail-read');
  await expect(top(page).getByTestId('reader-text')).not.toBeEmpty({ timeout: 30_000 });
}

test("the reading screen's sheet rates the book and leads to its page, and from there to one reading screen", async ({
  page,
}) => {
  await startCatalog(page);
  await signUp(page);
  await page.getByTestId('tab-read').click();
  await openPageOf(page, 'stone soup', 102);
  await startReading(page);
  await readThrough(page);
  await tap(page, 'chrome-more');
  await face(page, 'fair').click();
  await expect(face(page, 'fair')).toHaveAttribute('aria-pressed', 'true');
  await tap(page, 'more-book-intro');
  await expect(top(page).getByTestId('nav-book-detail')).toBeVisible();
  // The rating given in the sheet has to show on the book's page too.
  await expect(face(page, 'fair')).toHaveAttribute('aria-pressed', 'true');
  await startReading(page);
  // Reading was started from a page that was itself opened from the reading screen. A second
  // screen on top of the first would make this 2, and one Back would then leave one behind.
  await expect(page.getByTestId('reader')).toHaveCount(1);
  await showBars(page);
  await tap(page, 'chrome-back');
  await expect(page.getByTestId('reader')).toHaveCount(0);
});

test("a book's page comes back from a lost reply, takes two columns when wide, and leads on", async ({ page }) => {
  await startCatalog(page);
  // Set before the page is opened and used up by its first call, so the retry is answered.
  await page.route(call('books/101'), (route) => route.abort(), { times: 1 });
  await openPageOf(page, 'snow', 101);
  await expect(top(page).getByRole('alert')).toContainText("Couldn't reach the service.");
  await tap(page, 'error-retry');
  await expect(page.getByTestId('detail-read')).toBeInViewport({ ratio: 1 });
  await page.setViewportSize({ width: 840, height: 700 });
  await expect(page.getByTestId('detail-wide-columns').getByTestId('detail-read')).toBeVisible();
  for (const link of ['detail-author', 'detail-category']) {
    await tap(page, link);
    await expect(top(page).getByText('The Nightingale').first()).toBeVisible();
    await tap(page, 'page-back');
  }
  await top(page).getByRole('button', { name: '夜莺' }).first().click();
  await expect(top(page).getByRole('heading', { level: 1 })).toHaveText('夜莺');
});
