/*
 * Runs one journey under each limit on the browser: import a book, turn the page, look up a word,
 * then reload and find the same text again. The limits differ in what they take away, and the
 * steps stay the same.
 */
import type { Page } from '@playwright/test';
import { swipeOn, tale, tapWord } from './journeys/in_the_book.ts';
import { expect, startApp, test } from './testing/app.ts';
import { likeOldestBrowsers } from './testing/oldest_browsers.ts';
import { importAndRead, openFromShelf, tile } from './testing/reading_screen.ts';

/**
 * The keys become part of the test titles. A limit has to be applied before `startApp`, because
 * init scripts affect later page loads alone.
 */
const limits = {
  'lacks what the oldest ones lack': likeOldestBrowsers,
  'refuses to move files': (page: Page) =>
    page.addInitScript(() => {
      FileSystemFileHandle.prototype.move = () => Promise.reject(new DOMException('Denied', 'NotAllowedError'));
    }),
};

for (const [what, limit] of Object.entries(limits)) {
  test(`in a browser that ${what}, book and place are there at the next start`, async ({ page }) => {
    test.slow();
    await limit(page);
    await startApp(page);
    await expect(tile(page, 'Vuna').locator('canvas')).toBeVisible();
    await importAndRead(page, { name: 'Stone Soup.txt', content: tale('stone_soup') });
    await swipeOn(page);
    await tapWord(page, 300);
    await expect(page.getByTestId('local-dict-translation')).toContainText(/\p{Script=Han}/u);
    await page.goBack();
    // Threads are files of their own, where a limit is easily lost.
    const lacks = await Promise.all(page.workers().map((thread) => thread.evaluate(() => !('canParse' in URL))));
    // The set folds equal answers into one, so all threads must agree. Without any worker it would
    // be empty and the check would fail.
    expect(new Set(lacks)).toEqual(new Set([limit === likeOldestBrowsers]));
    const text = (await page.getByTestId('reader-text').textContent())!;

    await page.reload();
    await openFromShelf(page, 'Stone Soup');
    await expect(page.getByTestId('reader-text')).toHaveText(text);
    await expect(page.getByTestId('storage-notice')).toHaveCount(0);
  });
}
