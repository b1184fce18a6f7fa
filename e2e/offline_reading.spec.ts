/*
 * Plays the reading of local files in a real browser, from the declined privacy card to the text
 * on the page. The tests begin with `decline`, which leaves the page where a file can be chosen.
 * Files then come in through `pick`, or by a POST to `/receive-book` as another app would share
 * them. What the reader shows is the proof that a book was opened.
 */
import type { Page } from '@playwright/test';
import { corpusBook, corpus } from '../tools/corpus.ts';
import { expect, test } from './testing/app.ts';
import { Finger } from './testing/touch.ts';

test.use({ locale: 'en-US' });

/**
 * Loads the start page anew, so a second call in a test also acts as a fresh start. It returns
 * once the button that `pick` clicks is visible.
 */
async function decline(page: Page): Promise<void> {
  await page.goto('/');
  await page.getByTestId('privacy-decline').click();
  await expect(page.getByTestId('offline-pick')).toBeVisible();
}

async function pick(page: Page, name: string, buffer: Uint8Array): Promise<void> {
  // The wait starts before the click, since a chooser that opened earlier than the listener would
  // be missed.
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('offline-pick').click();
  await (await chooser).setFiles({ name, mimeType: 'application/octet-stream', buffer: Buffer.from(buffer) });
}

test('from the consent card to reading War and Peace, without a request to anywhere', async ({
  page,
  serviceRequests,
}) => {
  test.skip(!corpus, 'The books are missing.');
  test.slow();
  await decline(page);
  await page.waitForLoadState('networkidle');
  const outside: string[] = [];
  page.on('request', (request) => {
    if (!/^(blob:|http:\/\/localhost:\d+\/(assets|noto))/.test(request.url())) outside.push(request.url());
  });
  await pick(page, 'war-and-peace.epub', corpusBook('books/war-and-peace.epub'));
  const text = page.getByTestId('reader-text');
  await expect(text).toContainText('Translated by Louise Maude', { timeout: 30_000 });

  const finger = await Finger.on(page);
  await finger.drag({ x: 360, y: 700 }, { x: 60, y: 650 });
  await expect(text).toContainText('This ebook is the product of many hours');
  // A failed round taps again, so this may turn several pages until the text is found. The inner
  // 2000 ms keep one round short.
  await expect(async () => {
    await page.touchscreen.tap(382, 830);
    await expect(text).toContainText('Dramatis Personae', { timeout: 2000 });
  }).toPass();

  await page.touchscreen.tap(200, 835);
  await expect(page.getByRole('heading', { name: 'War and Peace' })).toBeInViewport();
  await page.getByTestId('reader-back').click();
  await expect(page.getByTestId('offline-pick')).toBeInViewport();
  expect([outside, await serviceRequests()]).toEqual([[], []]);
});

test('a plain text becomes a book; what is no book is refused in words, and the next file opens', async ({ page }) => {
  await decline(page);
  // Nine zero bytes under a PDF name.
  await pick(page, 'letter.pdf', new Uint8Array(9));
  await expect(page.getByTestId('offline-error')).toContainText('Download the EPUB or TXT version instead');
  await pick(page, 'story.txt', new TextEncoder().encode('Chapter 1\nIt was a dark night.\nChapter 2\nThe sun rose.'));
  await expect(page.getByTestId('reader-text')).toContainText('It was a dark night.', { timeout: 30_000 });
  await page.keyboard.press('PageDown');
  await expect(page.getByTestId('reader-text')).toContainText('The sun rose.');
  await page.goBack();
  await expect(page.getByTestId('offline-error')).toHaveCount(0);
});

test.describe('with the app on the device', () => {
  // The test below waits for a controlling service worker, which never comes where workers are
  // blocked.
  test.use({ serviceWorkers: 'allow' });

  test('books that other apps share wait for the reader, one after the other', async ({ page }) => {
    test.slow();
    await decline(page);
    await page.waitForFunction(() => navigator.serviceWorker.controller !== null);
    const landed = await page.evaluate(async () => {
      const form = new FormData();
      for (const word of ['first', 'second']) form.append('book', new File([`The ${word} story.`], `${word}.txt`));
      // `fetch` follows redirects, so `response.url` is the address where the POST ended up.
      const response = await fetch('/receive-book', { method: 'POST', body: form });
      return new URL(response.url).pathname;
    });
    expect(landed).toBe('/');
    await decline(page);
    const text = page.getByTestId('reader-text');
    for (const word of ['first', 'second']) {
      // The book before it may still be on its way out.
      await expect(text.last()).toContainText(`The ${word} story.`, { timeout: 30_000 });
      await page.goBack();
    }
    await expect(page.getByTestId('offline-pick')).toBeInViewport();
    await decline(page);
    // A count of zero would pass at once, so a book that opens late gets half a second to show
    // itself.
    await page.waitForTimeout(500);
    await expect(text).toHaveCount(0);
  });
});
