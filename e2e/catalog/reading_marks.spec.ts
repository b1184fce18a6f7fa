import { expect, test } from '../testing/app.ts';
import { showBars } from '../testing/reading_screen.ts';
import { Finger } from '../testing/touch.ts';
import { startCatalog } from './catalog.ts';

test('a catalogue book is bookmarked at the service, and shelved from its top bar', async ({
  page,
  serviceRequests,
}) => {
  await startCatalog(page);
  await page
    .getByTestId('home-recommend')
    .getByTestId(/^book-tile/)
    .first()
    .click();
  await page.getByTestId('detail-read').click();
  await expect(page.getByTestId('reader-text')).not.toBeEmpty({ timeout: 30_000 });
  await expect(page.locator('[data-route="/reader"]')).toHaveCSS('translate', 'none');

  await (await Finger.on(page)).drag({ x: 180, y: 250 }, { x: 180, y: 420 });
  await expect(page.getByTestId('auto-page-toast')).toHaveText('Bookmark added');
  expect(await serviceRequests()).toContain('POST /api/app/v1/bookmarks');

  await showBars(page);
  const shelve = page.getByTestId('reader-add-shelf');
  for (const name of ['Remove from bookshelf', 'Add to bookshelf']) {
    await shelve.tap();
    await expect(shelve).toHaveAccessibleName(name);
  }
});
