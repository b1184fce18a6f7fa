import type { Page } from '@playwright/test';
import { expect, startApp, test, top } from './testing/app.ts';
import { chooseFile, novel, showBars } from './testing/reading_screen.ts';
import { fillShelf } from './testing/shelf.ts';
import { Finger, longPress, tapTwice } from './testing/touch.ts';

test.use({ locale: 'en-US' });

interface Place {
  readonly button: string;
  readonly gap: number;
  readonly leadsTo: string;
  /** From where the place before has led. */
  reach?(page: Page): Promise<unknown>;
}

const places: readonly Place[] = [
  {
    button: 'import-confirm',
    gap: 220,
    leadsTo: '/reader',
    reach: (page) => chooseFile(page, { name: 'New.txt', content: novel(3) }),
  },
  { button: 'chrome-more', gap: 130, leadsTo: 'sheet', reach: showBars },
  {
    button: 'progress-reading-detail',
    gap: 220,
    leadsTo: 'sheet',
    async reach(page) {
      await page.keyboard.press('Escape');
      await top(page).getByTestId('chrome-progress').tap();
    },
  },
  {
    button: 'chrome-back',
    gap: 130,
    leadsTo: '/',
    async reach(page) {
      await page.keyboard.press('Escape');
      await page.keyboard.press('Escape');
      await showBars(page);
    },
  },
  {
    button: 'shelf-delete-confirm',
    gap: 220,
    leadsTo: '/',
    async reach(page) {
      await longPress(page.getByTestId('shelf-tile-imp_2'));
      await page.getByTestId('shelf-action-remove').tap();
    },
  },
  { button: 'shelf-tile-imp_1', gap: 40, leadsTo: '/reader' },
];

test('a double tap does what one tap does, whatever comes or lies under it', async ({ page }) => {
  test.slow();
  await page.clock.install();
  await startApp(page);
  await fillShelf(page, 12);
  for (const { button, gap, leadsTo, reach } of places) {
    await reach?.(page);
    expect(await tapTwice(top(page).getByTestId(button), gap)).toEqual([button, button]);
    await expect(top(page)).toHaveAttribute('data-route', leadsTo);
  }
});

test('a double tap on one of the sorts chooses that one, though their row brings it into sight', async ({ page }) => {
  await startApp(page);
  const sort = page.getByTestId('shelf-sort-words');
  const { x, y, width, height } = (await sort.boundingBox())!;
  await (await Finger.on(page)).tap({ x: x + width / 2, y: y + height / 2 }, 2);
  await expect(sort).toHaveAttribute('aria-pressed', 'true');
});
