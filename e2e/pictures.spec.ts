import type { Page } from '@playwright/test';
import { expect, startApp, test } from './testing/app.ts';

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
