/*
 * Walks a newcomer from the choice of a level through a recommended work to a book site, then goes
 * the same way again with the API cut off. The second pass rests on the first, which has to leave
 * the level, the recommendations and the list of sites on the device.
 */
import { expect, siteOpenedBy, startApp } from '../testing/app.ts';
import { inSettings, test } from './journey.ts';

const alice = 'Alice’s Adventures in Wonderland';
const search = 'https://standardebooks.org/ebooks?query=Alice%E2%80%99s+Adventures+in+Wonderland';

inSettings('en-light', () => {
  test('a newcomer sets a level, reads why a book fits and reaches a site; offline after a restart too', async ({
    traveller,
  }) => {
    const { page, see, tap, look, tr } = traveller;
    const works = see(/^guide-item-/);
    const { width, height } = page.viewportSize()!;
    // The expected number of works follows the screen's shape: 6 if it is taller than wide,
    // otherwise 12.
    const batch = width < height ? 6 : 12;
    const findAlice = async () => {
      await works.filter({ hasText: alice }).tap();
      await expect(see('guide-intro-text')).toContainText(tr('兔', 'white rabbit'));
      await look('book');
      await tap('guide-find');
      await expect(see('resource-query')).toHaveValue(alice);
    };

    await startApp(page);
    await tap('tab-guide');
    await expect(works).toHaveCount(batch);
    await look('guide');
    await tap('guide-home-level', 'guide-home-level-option-1');
    await look('levels');
    await tap('guide-level-confirm');
    await expect(works.filter({ hasText: 'L1' })).toHaveCount(batch);
    await findAlice();
    await tap('source-standard-ebooks');
    await look('sites');
    expect(await siteOpenedBy(page, see('resource-search'))).toBe(search);

    // Aborts the API calls alone. The app's own files still load, so the reload works and the
    // saved data has to fill the screens.
    await page.route('**/api/**', (route) => route.abort());
    // Swapping the sides turns the device, so the saved guide is also seen in the other
    // orientation.
    await page.setViewportSize({ width: height, height: width });
    await page.reload();
    await tap('tab-guide');
    await expect(see('guide-notice')).toHaveText(
      tr('更新失败，正在查看本机保存的推荐', "Couldn't update. Showing saved recommendations."),
    );
    await expect(see('guide-home-level')).toHaveText(tr('难度 L1', 'Level L1'));
    await look('saved-guide');
    await findAlice();
    await expect(see('resource-notice')).toHaveText(
      tr('更新失败，正在使用本机保存的资源站清单', "Couldn't update. Showing saved book sites."),
    );
    await look('saved-sites');
    expect(await siteOpenedBy(page, see('resource-external'))).toBe(search);
  });
});
