/*
 * Covers what a reader leaves in a catalogue book: a bookmark, an excerpt and a note, and the
 * book's place on the shelf. Each test opens the first recommended book and then marks it by
 * touch. The excerpt and the note are both cut off from the service while being saved, and must
 * not be lost: one is sent at the next start, the other comes back to be saved again.
 */
import type { Page } from '@playwright/test';
import { selectWord } from '../journeys/in_the_book.ts';
import { expect, test } from '../testing/app.ts';
import { showBars } from '../testing/reading_screen.ts';
import { Finger } from '../testing/touch.ts';
import { call, holdNext, startCatalog } from './catalog.ts';

async function readFirstBook(page: Page): Promise<void> {
  await startCatalog(page);
  await page
    .getByTestId('home-recommend')
    .getByTestId(/^book-tile/)
    .first()
    .click();
  await page.getByTestId('detail-read').click();
  await expect(page.getByTestId('reader-text')).not.toBeEmpty({ timeout: 30_000 });
  // The reading screen has to stop moving first, since the tests touch it at fixed points.
  await expect(page.locator('[data-route="/reader"]')).toHaveCSS('translate', 'none');
}

test('a catalogue book is bookmarked at the service, and shelved from its top bar', async ({
  page,
  serviceRequests,
}) => {
  await readFirstBook(page);
  await (await Finger.on(page)).drag({ x: 180, y: 250 }, { x: 180, y: 420 });
  await expect(page.getByTestId('auto-page-toast')).toHaveText('Bookmark added');
  expect(await serviceRequests()).toContain('POST /api/app/v1/bookmarks');

  await showBars(page);
  const shelve = page.getByTestId('reader-add-shelf');
  // The name tells what the next tap would do: after the first tap the book is on the shelf and
  // can be removed, after the second it can be added.
  for (const name of ['Remove from bookshelf', 'Add to bookshelf']) {
    await shelve.tap();
    await expect(shelve).toHaveAccessibleName(name);
  }
});

test('an excerpt saved offline reaches the service at the next start, unasked', async ({ page, serviceRequests }) => {
  await readFirstBook(page);
  await page.route(call('vocab'), (route) => route.abort());
  await selectWord(page, 400);
  await page.getByTestId('selection-excerpt').tap();
  await expect(page.getByText("It will sync when you're online.")).toBeVisible();
  // The app is left before the calls are let through again, so it can't send the excerpt until it
  // is started anew.
  await page.goto('about:blank');
  await page.unrouteAll();
  expect(await serviceRequests()).not.toContain('POST /api/app/v1/vocab');
  await page.goto('/');
  await expect.poll(serviceRequests).toContain('POST /api/app/v1/vocab');
});

test('a note that could not be saved after its sheet was closed comes back with its text', async ({ page }) => {
  await readFirstBook(page);
  await selectWord(page, 400);
  await page.getByTestId('selection-note').tap();
  const [sheet, body] = [page.getByTestId('reader-note-sheet'), page.getByTestId('reader-note-body')];
  await body.fill('A thought');
  // The reply is held so that the sheet can be closed while saving is still under way; the failure
  // comes only after that.
  const saving = await holdNext(page, 'notes', () => page.getByTestId('reader-note-save').tap());
  await page.goBack();
  await expect(sheet).toHaveCount(0);
  await saving.abort();
  await expect(sheet.getByRole('alert')).toHaveText('Note not saved. Connect to the internet and try again.');
  await expect(body).toHaveValue('A thought');
  // The hold took one call only, so this one reaches the service.
  await page.getByTestId('reader-note-save').tap();
  await expect(page.getByTestId('auto-page-toast')).toHaveText('Note saved');
  await expect(sheet).toHaveCount(0);
});
