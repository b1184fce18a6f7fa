/*
 * Checks the catalogue's home from the first questions to a start without the service. The tests
 * steer the service by aborting calls and lifting the rule again, then look at what the page
 * shows, asks for or keeps. The long first test depends on its order: languages have to be opened,
 * and a cover written to the device, before the network is cut, because what follows shows only
 * what was kept.
 */
import type { Locator } from '@playwright/test';
import { createHash } from 'node:crypto';
import { expect, startApp, test } from '../testing/app.ts';
import { Finger } from '../testing/touch.ts';
import { call, startCatalog } from './catalog.ts';

/** A cover shows before it has been written to the device. */
async function expectCoverKept(tile: Locator): Promise<void> {
  const id = /\d+/.exec((await tile.getAttribute('data-testid'))!);
  // The kept file is named by the SHA-256 of the cover's full address, in hex. The path is
  // resolved against the page's own address, so the name changes with the host and port.
  const name = createHash('sha256')
    .update(new URL(`/api/app/v1/books/${id}/cover`, tile.page().url()).href)
    .digest('hex');
  // Without the create option, getFileHandle rejects while the file is missing, so the whole
  // lookup is tried again until the cover has been written.
  await expect(() =>
    tile.page().evaluate(async (file) => {
      const support = await (await navigator.storage.getDirectory()).getDirectoryHandle('support');
      await (await support.getDirectoryHandle('image_cache')).getFileHandle(file);
    }, name),
  ).toPass({ intervals: [50], timeout: 10_000 });
}

test('a newcomer chooses languages and levels, and finds the home again without the service', async ({
  page,
  serviceRequests,
}) => {
  const tap = (key: string) => page.getByTestId(key).click();
  const recommended = page.getByTestId('home-recommend');
  await startApp(page);
  await tap('onboarding-lang-fr');
  // Choosing a language must not ask for the home a second time.
  expect((await serviceRequests()).filter((request) => request.endsWith('discover/home'))).toHaveLength(1);
  await tap('onboarding-level-en-2');
  await tap('onboarding-level-fr-1');
  await tap('onboarding-submit');
  // Levels count from 0 for each language: 2 in English gives B1 here, 4 gives C1 below, and 1 in
  // French gives A2.
  await expect(recommended).toContainText('Books for B1');

  const first = await recommended
    .getByTestId(/^book-tile/)
    .first()
    .getAttribute('data-testid');
  await tap('home-recommend-refresh');
  await expect(page.getByTestId(first!)).toBeHidden();

  await tap('home-level-pill');
  await tap('onboarding-level-en-4');
  await tap('onboarding-submit');
  await expect(recommended).toContainText('Books for C1');
  await tap('home-lang-fr');
  await expect(recommended).toContainText('Books for A2');
  // Only a tile with a canvas has its cover drawn. Waiting for its file keeps the reload below
  // from coming before the cover is stored.
  await expectCoverKept(
    recommended
      .getByTestId(/^book-tile/)
      .filter({ has: page.locator('canvas') })
      .first(),
  );

  await page.route('**/api/**', (route) => route.abort());
  await page.reload();
  await expect(page.getByText('Offline. Showing saved content.')).toBeVisible();
  await expect(recommended.locator('canvas').first()).toBeAttached();
  await expect(page.getByTestId('home-recommend-refresh')).toBeDisabled();
  // German has not been opened before, so there is nothing saved to show and the error appears
  // instead.
  await tap('home-lang-de');
  await expect(page.getByTestId('error-retry')).toBeVisible();
  await page.unrouteAll();
  await tap('error-retry');
  await page.getByTestId('home-start').getByText('B2 Intermediate').click();
  await expect(recommended).toContainText('Books for B2');
  await expect(page.getByTestId('home-start')).toBeHidden();
});

test('the first questions wait for a home that shows', async ({ page }) => {
  // Every try fails until the rule is lifted, so the questions can't slip in through a repeated
  // call.
  await page.route(call('discover/home'), (route) => route.abort());
  await startApp(page);
  await expect(page.getByTestId('error-retry')).toBeVisible();
  await expect(page.getByTestId('onboarding-skip')).toBeHidden();
  await page.unrouteAll();
  await page.getByTestId('error-retry').click();
  await expect(page.getByTestId('onboarding-skip')).toBeVisible();
});

test('rankings are swiped and opened; pages far below let go of their covers', async ({ page }) => {
  await startCatalog(page);
  const pager = page.getByTestId('home-ranking-pager');
  await pager.evaluate((element) => element.scrollIntoView({ block: 'center' }));
  const y = (await pager.boundingBox())!.y + 60;
  // A swipe of 250 px to the left that drifts 10 px down still has to count as sideways.
  await (await Finger.on(page)).drag({ x: 330, y }, { x: 80, y: y + 10 });
  const second = page.getByTestId('home-ranking-rating');
  // Polled because the pager is still moving: it has come to rest when the second ranking stands
  // 16 px from the left edge.
  await expect.poll(async () => Math.round((await second.boundingBox())!.x)).toBe(16);
  await second.click();
  await expect(page.getByTestId('ranking-tab-rating')).toHaveAttribute('aria-pressed', 'true');
  await expect(page.getByText('Ranked by recommendation rate')).toBeVisible();
  await page.getByTestId('page-back').click();

  const covers = page.getByTestId('discover-home').locator('canvas');
  await page.getByTestId('home-authors-more').click();
  // One page above the home, its covers are still drawn. With a second page above, they are let
  // go, and going back one page draws them again.
  await expect(covers).not.toHaveCount(0);
  await page.getByTestId('nav-browse').getByTestId('author-aesop').click();
  await expect(page.getByTestId('author-all-works')).toBeVisible();
  await expect(covers).toHaveCount(0);
  await page.goBack();
  await expect(covers).not.toHaveCount(0);
});
