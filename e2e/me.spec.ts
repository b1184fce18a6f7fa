/*
 * Checks the Me tab's figures against what was done in the app, and the pages they lead to. The
 * first test reads and bookmarks a book, follows the bookmark back to its text and then clears the
 * reading record. The second starts with the API out of reach and lets it return before the retry.
 */
import type { Page } from '@playwright/test';
import { expect, startApp, test } from './testing/app.ts';
import { leaveBook, startReading } from './testing/reading_screen.ts';
import { Finger } from './testing/touch.ts';

test.use({ locale: 'en-US' });

const starting = (page: Page, key: string) => page.locator(`[data-testid^="${key}"]`);

test('what was read and marked is counted, leads back into the book, and can be cleared', async ({ page }) => {
  await startReading(page);
  const text = page.getByTestId('reader-text');
  // Waits until the text has changed before returning it, so the caller gets the new page and not
  // the old one.
  const turn = async () => {
    const before = (await text.textContent())!;
    await page.keyboard.press('ArrowRight');
    await expect(text).not.toHaveText(before);
    return (await text.textContent())!;
  };
  const marked = await turn();
  // The pull for the bookmark needs a screen that has stopped sliding in.
  await expect(page.locator('[data-route="/reader"]')).toHaveCSS('translate', 'none');
  await (await Finger.on(page)).drag({ x: 180, y: 250 }, { x: 180, y: 410 });
  await expect(page.getByTestId('reader-bookmark-ribbon')).toBeVisible();
  await expect(page.getByTestId('reader-pull-strip')).toHaveCount(0);
  // Goes on past the bookmarked page, so that finding `marked` again later shows that the bookmark
  // was followed and not the last place read.
  await turn();
  await leaveBook(page);

  await page.getByTestId('tab-me').click();
  await expect(page.getByTestId('me-reading')).toHaveText('ReadingBooks: 1');
  await expect(page.getByTestId('me-bookmarks')).toHaveText('BookmarksTotal: 1');
  await page.getByTestId('me-bookmarks').click();
  await expect(page.getByTestId('notes-summary-subtitle')).toHaveText('1 Bookmark · Books: 1');
  await starting(page, 'notes-book-card-').click();
  await starting(page, 'notes-bookmark-').click();
  await expect(text).toHaveText(marked);
  await leaveBook(page);
  await page.goBack();

  await page.getByTestId('me-reading').click();
  const card = starting(page, 'reading-card-');
  await page.getByTestId('reading-search-toggle').click();
  // The keys go to whatever has the focus, so opening the search must put it into the field.
  await page.keyboard.type('short');
  await expect(page.getByText('No books in progress')).toBeVisible();
  await page.getByTestId('reading-search-toggle').click();
  await page.getByTestId('reading-select-toggle').click();
  // Back must end the selection and not leave the page, or the toggle would be missing in the next
  // step.
  await page.goBack();
  await page.getByTestId('reading-select-toggle').click();
  await card.click();
  await page.getByTestId('reading-delete-btn').click();
  await expect(card).toHaveCount(0);
  await page.getByTestId('page-back').click();
  await expect(page.getByTestId('me-reading')).toHaveText('ReadingBooks: 0');
});

test('without a network the figures show all the same, and the account is updated on request', async ({ page }) => {
  await page.route('**/api/**', (route) => route.abort());
  await startApp(page);
  await page.getByTestId('tab-me').click();
  await expect(page.getByText('No network connection')).toBeVisible();
  await expect(page.getByTestId('me-notes')).toHaveText('NotesTotal: 0');
  // Brings the API back while the page stays open; the retry alone has to clear the notice.
  await page.unrouteAll();
  await page.getByTestId('me-retry').click();
  await expect(page.getByTestId('me-retry')).toHaveCount(0);
});
