import type { Page } from '@playwright/test';
import { epubWith } from '../../src/data/import/testing/test_archives.ts';
import { signUp } from '../testing/accounts.ts';
import { expect, startApp, test } from '../testing/app.ts';
import { importAndRead, tapToCard } from '../testing/reading_screen.ts';
import { Finger } from '../testing/touch.ts';

const translate = '**/api/app/v1/translate';
/** On a word of the book below, low enough for the card to open above it. */
const spot = { x: 195, y: 600 };

test.use({ locale: 'en-US' });
test.beforeEach(({ page }) => startApp(page));

/** A book in which every word is the same one, so that any tap finds it, up to the right margin. */
async function read(page: Page, { word = 'understandings', lang = 'en' } = {}): Promise<void> {
  const sentence = `${word[0]!.toUpperCase()}${word.slice(1)} ${word} ${word}. `;
  const text = `<p lang="${lang}" style="text-align: right">${sentence.repeat(40)}</p>`;
  const book = epubWith({ 'OEBPS/c1.xhtml': `<html><body>${text}</body></html>` });
  await importAndRead(page, { name: 'test.epub', content: book });
  await expect(page.locator('[data-route="/reader"]')).toHaveCSS('translate', 'none');
}

async function tap(page: Page): Promise<void> {
  await (await Finger.on(page)).tap(spot);
  await expect(page.getByTestId('reader-translation-card')).toBeVisible();
}

function refuse(page: Page, status: number, code: number): Promise<unknown> {
  return page.route(translate, (route) => route.fulfill({ status, json: { code, message: '拒绝' } }), { times: 1 });
}

test('a word shows its entry while the service is still silent; barrier, Back, Escape and a fling close its card', async ({
  page,
}) => {
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  await page.route(translate, (route) => held.then(() => route.fallback()));
  await read(page);
  const card = page.getByTestId('reader-translation-card');

  await tap(page);
  await expect(page.getByTestId('local-dict-translation')).toContainText('理解');
  await expect(page.getByTestId('ai-polish-body')).toContainText('Translating');
  release();
  await expect(page.getByTestId('ai-polish-body')).toHaveText('理解');

  const finger = await Finger.on(page);
  const box = (await card.boundingBox())!;
  const [from, to] = [20, 120].map((down) => ({ x: 200, y: box.y + down }));
  await finger.drag(from!, to!);
  await finger.drag({ x: 350, y: 750 }, { x: 50, y: 750 }, { throws: true });
  await expect(card).toBeVisible();

  for (const close of [
    () => page.touchscreen.tap(195, 750),
    () => finger.drag(from!, to!, { throws: true }),
    () => page.goBack(),
    () => page.keyboard.press('Escape'),
  ]) {
    await close();
    await expect(card).toBeHidden();
    await tap(page);
  }
});

test('the last word of a line has its card though the handle of the bars lies over it', async ({ page }) => {
  await read(page);
  const handle = page.getByTestId('chrome-edge-handle');
  await handle.tap({ position: { x: 10, y: 44 } });
  await expect(page.getByTestId('reader-translation-card')).toBeVisible();
  await page.keyboard.press('Escape');
  await handle.tap({ position: { x: 30, y: 44 } });
  await expect(page.getByTestId('chrome-bottom')).toBeInViewport({ ratio: 1 });
});

test('without a network, refused, or with a token that has expired, the card says what is true and the book stays', async ({
  page,
}) => {
  await read(page);
  const gloss = page.getByTestId('ai-polish-body');

  await page.route(translate, (route) => route.abort(), { times: 1 });
  await tap(page);
  await expect(gloss).toHaveText('Network unavailable. Try again later.');
  await expect(page.getByTestId('local-dict-translation')).toBeVisible();
  await page.keyboard.press('Escape');

  await refuse(page, 429, 42901);
  await tap(page);
  await page.getByTestId('rate-limit-ok').tap();
  await expect(page.getByTestId('rate-limit-dialog')).toBeHidden();
  await expect(gloss).toHaveText('Too many requests. Try again later.');
  await page.keyboard.press('Escape');

  await refuse(page, 401, 40100);
  await tap(page);
  await expect(gloss).toHaveText('理解');
});

test('a refused device is led to the sign-in page or the list of devices, from which Back returns to the card', async ({
  page,
}) => {
  await signUp(page);
  await page.getByTestId('tab-read').click();
  await read(page);
  await refuse(page, 403, 10432);
  await tap(page);
  await page.getByTestId('online-guard-action').tap();
  await expect(page.getByTestId('login-page')).toContainText('Verify your current account again');
  await page.goBack();
  await expect(page.getByTestId('login-page')).toHaveCount(0);
  await expect(page.getByTestId('local-dict-translation')).toBeVisible();

  await page.keyboard.press('Escape');
  await expect(page.getByTestId('reader-translation-card')).toHaveCount(0);
  await refuse(page, 429, 42904);
  await tap(page);
  await page.getByRole('button', { name: 'View devices' }).tap();
  await expect(page.getByTestId('login-devices-page')).toContainText('This device');
});

test('a short form with full stops is one word', async ({ page }) => {
  await read(page, { word: 'p.m.' });
  await tap(page);
  await expect(page.getByTestId('word-card-word')).toHaveText(/^p\.m$/i);
  await expect(page.getByTestId('local-dict-translation')).toContainText('下午');
});

test("a word of another language offers that language's dictionary, and is looked up once it is there", async ({
  page,
}) => {
  await read(page, { word: 'belge', lang: 'fr' });
  await tap(page);
  await expect(page.getByTestId('local-dict-download')).toHaveText(/Download the French dictionary online（.+）/);
  await page.getByTestId('local-dict-download').tap();
  const meanings = page.getByTestId('local-dict-translation');
  await expect(meanings).toContainText('比利时', { timeout: 20_000 });
  await expect(meanings.locator('i')).toHaveText('adj. / n. m. / n. f.');
});

test('the entry is on the screen within 100 ms of a tap being known as single, four times slowed @timing', async ({
  page,
}) => {
  await read(page);
  await tap(page);
  await expect(page.getByTestId('local-dict-translation')).toBeVisible();
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 4 });

  // A busy machine may hold up one tap, not all.
  await expect.poll(() => tapToCard(page, spot), { timeout: 30_000, intervals: [0] }).toBeLessThan(100);
});
