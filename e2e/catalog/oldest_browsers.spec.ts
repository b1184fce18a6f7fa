/*
 * Walks one book from search to shelf to text with the page made to act like the oldest browsers,
 * which has to be arranged before the app starts.
 */
import { settle, swipeOn } from '../journeys/in_the_book.ts';
import { expect, test } from '../testing/app.ts';
import { likeOldestBrowsers } from '../testing/oldest_browsers.ts';
import { openFromShelf } from '../testing/reading_screen.ts';
import { startCatalog, tap } from './catalog.ts';

test('in the oldest browsers a book is found, read, and there without a network', async ({ page }) => {
  await likeOldestBrowsers(page);
  await startCatalog(page);
  await tap(page, 'search-bar');
  await page.getByTestId('search-input').fill('stone soup');
  await page.keyboard.press('Enter');
  await tap(page, 'search-result-book-102');
  await tap(page, 'detail-add-shelf');
  await tap(page, 'detail-read');
  await settle(page);
  await swipeOn(page);
  // Taken after a page turn, so the comparison at the end covers the place in the book as well as
  // its text.
  const text = (await page.getByTestId('reader-text').textContent())!;

  await page.reload();
  await tap(page, 'tab-shelf');
  await page.route('**/api/**', (route) => route.abort());
  await openFromShelf(page, 'Stone Soup');
  await expect(page.getByTestId('reader-text')).toHaveText(text);
});
