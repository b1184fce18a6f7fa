/*
 * Opens whichever book comes first, and follows the trace it leaves: the count for the month, the
 * row in the history, the way back to the same page, and an empty history after clearing.
 */
import { expect, test } from '../testing/app.ts';
import { startCatalog } from './catalog.ts';

test.use({ locale: 'en-US' });

test('a book that was looked at stands in the history, leads back to its page, and is cleared', async ({ page }) => {
  await startCatalog(page);
  await page
    .getByTestId(/^book-(row|tile)-/)
    .first()
    .click();
  const detail = page.locator('[data-route^="/book/"]');
  await expect(detail.getByTestId('detail-stats')).toBeVisible();
  // Kept for comparison later, as the test doesn't fix which book is first.
  const address = (await detail.getAttribute('data-route'))!;
  await page.goBack();

  await page.getByTestId('tab-me').click();
  await expect(page.getByTestId('me-bookmarks')).toContainText('Total: 0');
  await expect(page.getByTestId('me-history')).toContainText('Books this month: 1');
  await page.getByTestId('me-history').click();
  // Picks the button directly after the heading, so the entry has to stand under today.
  await page.getByRole('heading', { name: 'Today' }).locator('+ button').click();
  await expect(detail).toHaveAttribute('data-route', address);
  await page.goBack();
  await page.getByTestId('browse-clear').click();
  await expect(page.getByText('No browsing history yet')).toBeVisible();
});
