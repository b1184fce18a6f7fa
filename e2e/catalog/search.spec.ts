import type { Page, Route } from '@playwright/test';
import { expect, test } from '../testing.ts';
import { call, reply, startCatalog, tap, top } from './catalog.ts';

const hits = (page: Page) => page.getByTestId(/^search-result-book-/);

async function search(page: Page, query: string): Promise<void> {
  await page.getByTestId('search-input').fill(query);
  await page.keyboard.press('Enter');
}

test.beforeEach(async ({ page }) => {
  await startCatalog(page);
  await tap(page, 'search-bar');
});

test('from a suggestion to the book, from the history to results, through a filter and back', async ({ page }) => {
  const field = page.getByTestId('search-input');
  await expect(field).toBeFocused();
  await page.keyboard.type('SNOW');
  await expect(page.getByTestId('search-suggest-0').locator('mark')).toHaveText('Snow');
  await tap(page, 'search-suggest-0');
  await expect(top(page).getByText('The Snow Queen').last()).toBeVisible();
  await page.goBack();
  await tap(page, 'search-input-clear');
  await tap(page, 'search-history-0');
  await expect(hits(page)).toContainText(['The Snow Queen']);
  await expect(field).not.toBeFocused();

  await tap(page, 'filter-lang');
  await page.goBack();
  await expect(page.getByTestId('filter-scrim')).toHaveCount(0);
  await tap(page, 'filter-lang');
  await tap(page, 'filter-option-lang-es');
  await expect(page.getByText('No matching books')).toBeVisible();
  await expect(hits(page)).toHaveCount(5);

  await tap(page, 'search-input-clear');
  await tap(page, 'search-history-clear');
  await page.getByRole('dialog').getByRole('button', { name: 'Clear' }).click();
  await expect(page.getByTestId('search-history-0')).toHaveCount(0);
});

test('a lost first page is an error, a late one is waited for, and a lost further one keeps the books', async ({
  page,
}) => {
  await page.route(call('search'), (route) => route.abort(), { times: 1 });
  await search(page, 'a');
  await expect(page.getByTestId('error-retry')).toBeVisible();
  const held = new Promise<Route>((resolve) => void page.route(call('search'), resolve, { times: 1 }));
  await tap(page, 'error-retry');
  await expect(top(page).getByRole('progressbar')).toBeVisible();
  await (await held).continue();
  await expect(hits(page)).toHaveCount(20);

  let isLost = true;
  await page.route(call('search'), (route) => (isLost ? route.abort() : route.continue()));
  await hits(page).last().scrollIntoViewIfNeeded();
  await expect(top(page).getByRole('alert')).toBeVisible();
  await expect(hits(page)).toHaveCount(20);
  isLost = false;
  await top(page).getByRole('alert').getByRole('button').click();
  await expect(hits(page).nth(20)).toBeAttached();
});

test.describe('at a pixel ratio of 3', () => {
  test.use({ deviceScaleFactor: 3 });

  test('1,000 hits follow each other without a gap, and only the covers near the screen are kept', async ({ page }) => {
    test.slow();
    await page.route(call('search'), (route) => {
      const number = Number(new URL(route.request().url()).searchParams.get('page'));
      const list = Array.from({ length: 20 }, (_, i) => (number - 1) * 20 + i).map((id) => ({
        id,
        title: `Hit ${id}`,
        cover_url: `/api/app/v1/books/101/cover?hit=${id}`,
      }));
      return route.fulfill(reply({ books: { list, total: 1000, page: number } }));
    });
    await search(page, 'hit');
    const keptPixels = async (id: number) => {
      await page.getByTestId(`search-result-book-${id}`).evaluate((row) => row.scrollIntoView({ block: 'end' }));
      await expect(page.getByTestId(`search-result-book-${id}`).locator('canvas')).toBeVisible();
      return top(page)
        .locator('canvas')
        .evaluateAll((all: HTMLCanvasElement[]) => all.reduce((sum, { width, height }) => sum + width * height, 0));
    };
    for (let id = 19; id < 999; id += 20)
      await page.getByTestId(`search-result-book-${id}`).evaluate((row) => row.scrollIntoView());
    const rows = 30;
    await expect.poll(() => keptPixels(999)).toBeLessThan(rows * 64 * 91 * 9);
    await expect.poll(() => keptPixels(500)).toBeLessThan(rows * 64 * 91 * 9);
    const ids = await hits(page).evaluateAll((all) => all.map((row) => row.dataset['testid']));
    expect(ids).toEqual(Array.from({ length: 1000 }, (_, id) => `search-result-book-${id}`));
  });
});
