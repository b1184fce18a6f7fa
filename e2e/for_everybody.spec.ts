import type { Locator, Page } from '@playwright/test';
import { openAccount, signUp } from './testing/accounts.ts';
import { expect, openSettings, startApp, test, top } from './testing/app.ts';
import { barriersOn } from './testing/barriers.ts';
import { novel, showBars, startReading } from './testing/reading_screen.ts';
import { fillShelf } from './testing/shelf.ts';

// A phone's screen at a zoom of 130 %.
test.use({ locale: 'en-US', viewport: { width: 300, height: 650 }, reducedMotion: 'reduce' });

/** Presses Tab until the control has the focus, and then its key. */
async function reach(page: Page, control: Locator, key = 'Enter'): Promise<void> {
  await expect(control).toBeVisible();
  for (let stops = 0; stops < 40 && !(await control.evaluate((it) => it === document.activeElement)); stops++) {
    await page.keyboard.press('Tab');
  }
  await expect(control).toBeFocused();
  await page.keyboard.press(key);
}

test('keys alone delete a book, refresh and change a setting, and the focus is never lost', async ({ page }) => {
  const see = (key: string) => top(page).getByTestId(key);
  const button = (name: string) => top(page).getByRole('button', { name, exact: true });
  await startApp(page);
  await expect(page.getByRole('heading', { name: 'Read' })).toBeFocused();
  await fillShelf(page, 3);
  await expect(see('shelf-tile-imp_2').locator('[lang=en]')).toHaveText('Book 2');

  await reach(page, see('shelf-tile-imp_2'), 'Shift+Enter');
  await reach(page, see('shelf-action-remove'));
  await expect(page.getByRole('dialog', { name: 'Delete imported books?' })).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(see('shelf-action-remove')).toBeFocused();
  await page.keyboard.press('Enter');
  await reach(page, button('Delete'));
  await expect(see('shelf-tile-imp_2')).toHaveCount(0);
  await expect(top(page).locator('button:focus-visible, [role=button]:focus-visible')).toBeInViewport();

  await reach(page, see('tab-me'));
  await reach(page, see('me-settings'));
  await expect(page.getByRole('heading', { name: 'Settings' })).toBeFocused();
  await reach(page, see('settings-interface-language'));
  await reach(page, page.getByRole('radio', { name: 'English' }), 'ArrowUp');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: '界面语言' })).toBeFocused();
  expect(await barriersOn(page)).toEqual([]);

  await reach(page, see('page-back'));
  await reach(page, see('tab-guide'));
  await expect(see('guide-item-the-great-gatsby')).toBeVisible();
  await Promise.all([page.waitForResponse('**/reading-guide/browse?*'), reach(page, button('刷新'))]);
  await expect(button('刷新')).toHaveAttribute('aria-busy', 'false');
  await reach(page, see('guide-change-batch'));
  await expect(see('guide-item-the-great-gatsby')).toHaveCount(0);
  await expect(see('guide-change-batch')).toBeFocused();
  expect(await barriersOn(page)).toEqual([]);
});

test('at a zoom of 200 % a code can be typed, and no value lies over its title', async ({ page }) => {
  await page.setViewportSize({ width: 195, height: 422 });
  await startApp(page);
  await signUp(page);
  await openAccount(page);
  const [title, value] = await page
    .getByTestId('account-nickname')
    .evaluate(({ children }) => Array.from(children, (part) => part.getBoundingClientRect().toJSON() as DOMRect));
  expect(title!.right <= value!.left || title!.bottom <= value!.top).toBe(true);
  expect(title!.width).toBeGreaterThan(100);
});

test('at a zoom of 200 % a book’s menu and the reading settings show their words whole', async ({ page }) => {
  await page.setViewportSize({ width: 195, height: 422 });
  await startReading(page, novel(1));
  await showBars(page);
  const overfull = (keys: Locator) =>
    keys.evaluateAll((all) =>
      all
        .filter((key) => key.scrollWidth > key.clientWidth || key.scrollHeight > key.clientHeight)
        .map((key) => key.textContent),
    );
  await page.getByTestId('chrome-more').click();
  const actions = page.getByTestId('more-panel').getByRole('button');
  await expect(actions.first()).toBeVisible();
  expect(await overfull(actions)).toEqual([]);
  await page.keyboard.press('Escape');
  await page.getByTestId('chrome-settings').click();
  const keys = page.getByTestId('reader-settings-sheet').locator('[data-testid^=settings-entry], [aria-pressed]');
  expect(await overfull(keys)).toEqual([]);
  for (const entry of ['font', 'indent', 'page-mode']) {
    await page.getByTestId(`settings-entry-${entry}`).click();
    await expect(keys.first()).toHaveAttribute('aria-pressed');
    expect(await overfull(keys)).toEqual([]);
    await page.getByTestId('sub-panel-back').click();
  }
  await page.keyboard.press('Escape');
  await showBars(page);
  await page.getByTestId('chrome-translation').click();
  await page.getByTestId('translation-target-lang').click();
  expect(await overfull(page.getByRole('heading', { name: 'Translation language' }))).toEqual([]);
});

test('the journeys’ check finds a control without a name, a page that is too wide and a faint text', async ({
  page,
}) => {
  await startApp(page);
  await openSettings(page);
  await page.getByTestId('settings-cache').evaluate((row) => {
    row.replaceChildren();
    const page = row.closest('[data-testid=settings-page]')!;
    page.querySelector<HTMLElement>('header + * > *')!.style.width = '400px';
    page.querySelector('h1')!.style.color = 'var(--accent)';
  });
  expect(await barriersOn(page)).toEqual(['button without a name', 'too wide: settings-page', 'faint: Settings']);
});
