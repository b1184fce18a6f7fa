/*
 * Drives the settings, and the screens reached through them, as a reader would: choices that
 * outlast a reload, a dictionary pack, an appeal against paused translation and the offer of an
 * update. A test first starts the app or a book, then goes on through openSettings, often with the
 * name of the row it needs. Reloads stand for restarts, and failures of the network are made in
 * the browser. The locale is fixed because many checks compare English texts.
 */
import { pauseWord } from '../service/calls/translation.ts';
import { expect, openSettings, startApp, test } from './testing/app.ts';
import { startReading } from './testing/reading_screen.ts';
import { announceRelease, downloadUrl } from './testing/releases.ts';

test.use({ locale: 'en-US' });

test('settings hold at once, also in the next book, and after a restart', async ({ page }) => {
  // Starts from the list of settings and ends there again, so calls can follow one another. The
  // wait for the check mark makes sure that the choice has been taken before Back leaves its page.
  const choose = async (row: string, choice: string) => {
    await page.getByTestId(`settings-${row}`).click();
    await page.getByTestId(choice).click();
    await expect(page.getByTestId(choice)).toContainText('✓');
    await page.goBack();
  };
  await startApp(page);
  await openSettings(page, 'tapLeftNext');
  await choose('appearance', 'appearance-dark');
  // Read without a reload in between, for the choice has to show at once.
  await expect(page.locator('html')).toHaveCSS('background-color', 'rgb(18, 20, 22)');
  await choose('pageMode', 'page-mode-cover');
  await choose('translation', 'target-lang-en');
  await page.getByTestId('settings-cache').click();
  await page.getByTestId('cache-confirm-ok').click();
  await expect(page.getByText('Cache cleared')).toBeVisible();

  await page.reload();
  await openSettings(page);
  await expect(page.getByTestId('settings-tapLeftNext')).toBeChecked();
  await expect(page.getByTestId('settings-appearance')).toContainText('Dark');
  await expect(page.getByTestId('settings-pageMode')).toContainText('Cover transition');
  await page.getByTestId('settings-user-guide').click();
  const text = page.getByTestId('reader-text');
  // The text must be there before it is remembered: with an empty first, the last check would pass
  // as soon as any text arrived.
  await expect(text).not.toBeEmpty({ timeout: 30_000 });
  const first = (await text.textContent())!;
  // x = 12 is at the left edge. The book has just been opened, where a turn back should find no
  // page, so a changed text speaks for a turn forward from the left side.
  await page.touchscreen.tap(12, 780);
  await expect(text).not.toHaveText(first);
});

test('a dictionary pack is downloaded at the second try, and deleted without a network', async ({ page, context }) => {
  await startApp(page);
  await openSettings(page, 'dictPacks');
  const french = page.getByTestId('dict-pack-fr');
  // The size shows that the list of packs has come while there was still a network, so the failure
  // below belongs to the download itself.
  await expect(french).toContainText(/Not installed · [\d.]+MB/);
  await context.setOffline(true);
  await page.getByTestId('dict-pack-download-fr').click();
  await expect(french).toContainText('Download failed. Try again.');
  await context.setOffline(false);
  await page.getByTestId('dict-pack-retry-fr').click();
  await expect(french).toContainText('Installed · ', { timeout: 30_000 });

  // Aborting the service's calls leaves the page itself loadable, which setOffline might not do
  // for the reload that follows.
  await page.route('**/api/**', (route) => route.abort());
  await page.reload();
  await openSettings(page, 'dictPacks');
  await expect(page.getByTestId('dict-packs-load-error')).toHaveText('Could not load dictionary packs');
  await page.getByTestId('dict-pack-delete-fr').click();
  // A plain string is compared with the whole text, so neither “Installed” nor a size may be left
  // beside the name.
  await expect(french).toHaveText('FrenchUnavailable');
});

test('a paused reader appeals from the book, adds details later and withdraws', async ({ page }) => {
  // The word is taken from the service's own code, so test and service agree on what pauses a
  // translation. 400 copies fill the page, and the tap in its middle lands on one.
  await startReading(page, `${pauseWord} `.repeat(400));
  await page.touchscreen.tap(195, 600);
  await page.getByTestId('translation-paused-appeal').click();
  // “too short” has 9 characters, one less than the 10 the form asks for.
  await page.getByTestId('appeal-content').fill('too short');
  await page.getByTestId('appeal-submit').click();
  await expect(page.getByText('Enter 10–2,000 characters for your appeal')).toBeVisible();
  await page.getByTestId('appeal-content').fill('I only read a long book.');
  await page.getByTestId('appeal-contact-type').selectOption('phone');
  await page.getByTestId('appeal-contact').fill('+86 139 0000');
  await page.getByTestId('appeal-submit').click();
  await expect(page.getByText('Contact: +86 139 0000')).toBeVisible();

  await page.reload();
  await openSettings(page, 'help');
  await page.getByRole('button', { name: 'My appeals' }).click();
  await page.getByRole('button', { name: 'Pending' }).click();
  await page.getByTestId('appeal-supplement').fill('And I looked up every word.');
  await page.getByTestId('appeal-add-message').click();
  // The emptied field tells that the message has been taken; after that its text is looked for in
  // the appeal.
  await expect(page.getByTestId('appeal-supplement')).toHaveValue('');
  await expect(page.getByText('And I looked up every word.')).toBeVisible();
  await page.getByTestId('appeal-withdraw').click();
  // The search is confined to the dialog, so that it finds the button that confirms and not one on
  // the page behind.
  await page.getByRole('dialog').getByRole('button', { name: 'Withdraw appeal' }).click();
  await expect(page.getByTestId('appeal-supplement')).toHaveCount(0);
  await page.goBack();
  await expect(page.getByRole('button', { name: 'Withdrawn' })).toBeVisible();
});

test('an update is offered when asked for; a forced one can’t be closed', async ({ page, context }) => {
  await startApp(page);
  await openSettings(page, 'about');
  const check = page.getByRole('button', { name: 'Check for updates' });
  await check.click();
  await expect(page.getByText('You are on the latest version')).toBeVisible();

  // The new build has taken the place of this one's files.
  await page.waitForLoadState('networkidle');
  // From here on requests for assets fail, so the offer has to appear with the code the page
  // already holds.
  await page.route('**/assets/**', (route) => route.abort());
  await announceRelease(context, { forced: false });
  await check.click();
  await expect(page.getByTestId('app-update-version')).toHaveText('v0.2.0 (38)');
  // This server has nothing newer than the running page.
  const [download] = await Promise.all([context.waitForEvent('page'), page.getByTestId('app-update-now').click()]);
  await expect(download).toHaveURL(downloadUrl);
  await download.close();
  await expect(check).toContainText('Update available');

  await announceRelease(context, { forced: true });
  await check.click();
  await expect(page.getByTestId('app-update-forced-note')).toBeVisible();
  // Escape, a tap near the corner and Back each try to close the dialog. If Tab then lands on the
  // update button, the dialog still holds the focus, and the version still in sight shows that
  // Back has not left the page.
  await page.keyboard.press('Escape');
  await page.touchscreen.tap(20, 28);
  await page.goBack();
  await page.keyboard.press('Tab');
  await expect(page.getByTestId('app-update-now')).toBeFocused();
  await expect(page.getByTestId('about-version')).toBeVisible();
});
