import type { Locator, Page } from '@playwright/test';
import { buildEpub } from '../src/data/import/build_epub.ts';
import { changed } from '../src/data/public/testing/changed.ts';
import { expect, siteOpenedBy, startApp, test, top } from './testing/app.ts';
import { importAndRead, leaveBook } from './testing/reading_screen.ts';

const browseCalls = '**/reading-guide/browse?*';

test.use({ locale: 'en-US' });

const onTop = (page: Page, id: string | RegExp): Locator => top(page).getByTestId(id);
const works = (page: Page): Locator => onTop(page, /^guide-item-/);

async function openGuide(page: Page): Promise<void> {
  await startApp(page);
  await page.getByTestId('tab-guide').click();
  await expect(works(page)).toHaveCount(6);
}

test('a list loads on to its end, waits for a tap after a lost page, and can be filtered and searched', async ({
  page,
}) => {
  await openGuide(page);
  await onTop(page, 'guide-home-search').click();
  await expect(onTop(page, 'guide-search')).toBeFocused();
  await expect(works(page)).toHaveCount(30);
  await page.route(browseCalls, (route) => route.abort(), { times: 1 });
  await works(page).last().scrollIntoViewIfNeeded();
  await page.getByRole('button', { name: "Couldn't load. Tap to try again." }).click();
  await expect(works(page)).toHaveCount(60);
  await works(page).last().scrollIntoViewIfNeeded();
  await expect(works(page)).toHaveCount(75);

  for (const close of [() => page.goBack(), () => page.keyboard.press('Escape')]) {
    await onTop(page, 'filter-guide-language').click();
    await expect(onTop(page, 'guide-filter-scrim')).toBeVisible();
    await close();
    await expect(onTop(page, 'guide-filter-scrim')).toHaveCount(0);
  }
  await onTop(page, 'filter-guide-language').click();
  await onTop(page, 'filter-option-guide-language-').click();
  await expect(works(page)).toHaveCount(30);
  await expect(works(page).first()).toBeInViewport();

  await onTop(page, 'guide-search').fill('no such book');
  await expect(onTop(page, 'guide-empty')).toBeVisible();
  await onTop(page, 'guide-query-external').click();
  await expect(onTop(page, 'resource-query')).toHaveValue('no such book');
  await onTop(page, 'page-back').click();
  await onTop(page, 'guide-show-all').click();
  await expect(onTop(page, 'guide-search')).toHaveValue('');
  await expect(works(page)).toHaveCount(30);
});

test('a site without a search address gets the title by the clipboard', async ({ page, context }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await openGuide(page);
  await onTop(page, 'guide-manual-search').click();
  await onTop(page, 'resource-more').click();
  await expect(onTop(page, 'resource-search')).toBeDisabled();
  await onTop(page, 'source-ebooks-gratuits').click();
  await expect(onTop(page, 'resource-search')).toHaveText('Open site');
  await onTop(page, 'resource-query').fill('  Candide ');
  const told = expect(page.getByRole('status')).toContainText('Title copied');
  expect(await siteOpenedBy(page, onTop(page, 'resource-search'))).toBe('https://www.ebooksgratuits.com/');
  await told;
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('Candide');
});

test('covers of other hosts load near the screen and without a referrer; a failed one stays a text cover', async ({
  page,
}) => {
  const referrers = new Map<string, string | undefined>();
  const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } });
  await page.route('https://covers.org/*', (route, request) => {
    referrers.set(request.url().split('/').at(-1)!, request.headers()['referer']);
    return request.url().endsWith('/1') ? route.abort() : route.fulfill({ body: picture });
  });
  await openGuide(page);
  await page.route(browseCalls, async (route) => {
    const covers = [0, 1, 20].map((n) => [
      `data.items.${n}.cover`,
      { image_url: `https://covers.org/${n}`, source_url: 'https://covers.org/' },
    ]);
    await route.fulfill({ json: changed(await (await route.fetch()).json(), Object.fromEntries(covers)) });
  });
  await onTop(page, 'guide-section-books').getByRole('button').click();
  await expect(onTop(page, 'reading-guide-cover-image-https://covers.org/0')).toBeVisible();
  await expect(works(page).nth(1).getByTestId('reading-guide-cover-face')).toBeVisible();
  expect(Object.fromEntries(referrers)).toStrictEqual({ 0: undefined, 1: undefined });
  await works(page).nth(20).scrollIntoViewIfNeeded();
  await expect(onTop(page, 'reading-guide-cover-image-https://covers.org/20')).toBeVisible();
});

test('started copies of a work can be resumed from the guide and from its page', async ({ page }) => {
  const text = onTop(page, 'reader-text');
  const story = Array.from({ length: 200 }, (_, i) => `Paragraph ${i + 1} of the story.`).join('\n');
  await startApp(page);
  for (const title of ['Dracula', 'DRACULA']) {
    const content = buildEpub({
      title,
      author: 'Bram Stoker',
      lang: 'en',
      chapters: [{ title: `In ${title}`, text: story }],
    });
    await importAndRead(page, { name: `${title}.epub`, content });
    await expect(text).toContainText('Paragraph 1 of', { timeout: 20_000 });
    await page.touchscreen.tap(382, 800);
    await expect(text).not.toContainText('Paragraph 1 of');
    await leaveBook(page);
  }

  await page.getByTestId('tab-guide').click();
  await expect(onTop(page, 'home-continue-0')).toContainText(/DRACULA\d+% read · 0 min today/);
  await onTop(page, 'home-continue-1').click();
  await expect(text).toContainText('Paragraph');
  await leaveBook(page);
  await expect(onTop(page, 'home-continue-0')).toContainText('Dracula');

  await onTop(page, 'guide-item-dracula').click();
  await onTop(page, 'guide-open-local').click();
  await expect(onTop(page, /^guide-resume-/)).toContainText(['Copy 1 · Dracula', 'Copy 2 · DRACULA']);
  await onTop(page, /^guide-resume-/)
    .last()
    .click();
  await expect(text).toContainText('Paragraph');
  await expect(text).not.toContainText('Paragraph 1 of');
});
