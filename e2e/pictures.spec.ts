import type { Page } from '@playwright/test';
import { expect, startApp, test } from './testing.ts';

// Pictures of the first screens for people to look at, in test-results/pictures; the test sees to what people overlook.
const sizes = [
  { width: 390, height: 844 },
  { width: 1100, height: 800 },
  { width: 320, height: 480 },
];

async function expectNothingCut(page: Page): Promise<void> {
  const cut = await page.evaluate(() => {
    const texts = [...document.querySelectorAll('h1, h2, p, a, button')].filter((element) => element.checkVisibility());
    return texts
      .filter((element) => {
        const { left, right } = element.getBoundingClientRect();
        const scrollsIn = getComputedStyle(element.parentElement!).overflowX === 'auto';
        return (!scrollsIn && (left < 0 || right > innerWidth)) || element.scrollWidth > element.clientWidth + 1;
      })
      .filter((element) => getComputedStyle(element).display !== 'inline')
      .map((element) => element.textContent);
  });
  expect(cut).toEqual([]);
}

for (const locale of ['zh-CN', 'en-US']) {
  for (const colorScheme of ['light', 'dark'] as const) {
    test.describe(`${locale}, ${colorScheme}`, () => {
      test.use({ locale, colorScheme, contextOptions: { reducedMotion: 'reduce' } });

      test('the first screens fit phones and wide windows', async ({ page }) => {
        const take = async (name: string) => {
          await page.evaluate(() => document.fonts.ready);
          for (const viewport of sizes) {
            await page.setViewportSize(viewport);
            await expectNothingCut(page);
            const file = `${name}-${locale}-${colorScheme}-${viewport.width}.png`;
            await page.screenshot({ path: `test-results/pictures/${file}`, animations: 'disabled' });
          }
        };
        await page.goto('/');
        await expect(page.getByTestId('privacy-card')).toBeVisible();
        await take('consent');
        await page.getByTestId('privacy-decline').click();
        await expect(page.getByTestId('offline-reading')).toBeVisible();
        await take('offline');
        await startApp(page);
        await take('read');
        await page.getByTestId('tab-me').click();
        await expect(page.getByTestId('me-time-month')).toBeVisible();
        await take('me');
      });
    });
  }
}

test('the picture in the README', async ({ page }, { config }) => {
  test.skip(!/all|changed/.test(config.updateSnapshots), 'drawn anew with: npm run e2e -- pictures --update-snapshots');
  const pictures: string[] = [];
  const take = async () => pictures.push((await page.screenshot({ animations: 'disabled' })).toString('base64'));
  await startApp(page);
  const guide = page.locator('[data-testid^="shelf-tile-"]');
  await expect(guide.locator('canvas')).toBeVisible();
  await take();
  await guide.click();
  const text = page.getByTestId('reader-text');
  await expect(text).toContainText('User Guide', { timeout: 20_000 });
  await page.waitForTimeout(500);
  await take();
  for (let pages = 0; pages < 2; pages++) {
    await page.keyboard.press('PageDown');
    await page.waitForTimeout(1500);
  }
  await take();

  await page.setViewportSize({ width: 1290, height: 896 });
  await page.setContent(`<style>
    body { display: flex; justify-content: space-between; margin: 0; padding: 25px; background: #dfe5ec }
    img { width: 390px; border-radius: 28px }
  </style>${pictures.map((picture) => `<img src="data:image/png;base64,${picture}">`).join('')}`);
  await page.screenshot({ path: 'docs/vuna.png' });
});
