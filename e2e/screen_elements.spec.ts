import { expect, type Page, test } from '@playwright/test';
import { Finger, showKeyboard } from './testing/touch.ts';

test.use({ locale: 'en-US' });

async function open(page: Page, name: string, query = ''): Promise<void> {
  await page.goto(`/e2e/pages/gallery.html${query}`);
  await page.getByTestId(`open-${name}`).click();
}

test('Back closes the topmost thing, and what lies below has kept its state', async ({ page }) => {
  await open(page, 'layers');
  await page.getByTestId('show-sheet').click();
  await page.getByTestId('sheet-input').fill('a note');
  await page.getByTestId('sheet-next').click();
  await expect(page.getByTestId('next-page')).toBeVisible();
  await expect(page.getByTestId('sheet')).toHaveCount(0);
  await page.goBack();
  await expect(page.getByTestId('next-page')).toHaveCount(0);
  await expect(page.getByTestId('result')).toContainText('sheet: next');
  await page.getByTestId('show-dialog').click();
  await page.goBack();
  await expect(page.getByTestId('result')).toContainText('dialog: false');
  await page.goBack();
  await expect(page.getByTestId('opened')).toContainText('1');
  expect(new URL(page.url()).hash).toBe('');
});

test('a busy dialog keeps Back for itself, and a reload returns to the first page', async ({ page }) => {
  await open(page, 'layers');
  await page.getByTestId('show-busy').click();
  await page.goBack();
  await page.keyboard.press('Escape');
  await expect(page.getByTestId('busy-stop')).toHaveText('Stop');
  await page.getByTestId('busy-stop').click();
  await page.evaluate(() =>
    addEventListener('keydown', (event) => (document.title = `used: ${event.defaultPrevented}`)),
  );
  await page.keyboard.press('Escape');
  await expect(page).toHaveTitle('used: true');
  await expect(page.getByTestId('busy')).toHaveCount(0);

  await page.reload();
  await page.getByTestId('open-layers').click();
  await page.getByTestId('show-sheet').click();
  await page.goBack();
  await page.goBack();
  await expect(page.getByTestId('open-layers')).toBeInViewport();
});

test('a sheet follows the finger: let go early it returns, pulled down or thrown it closes', async ({ page }) => {
  await open(page, 'layers');
  const finger = await Finger.on(page);
  const sheet = page.getByTestId('sheet');
  const top = async () => Math.round((await sheet.boundingBox())!.y);

  await page.getByTestId('show-long-sheet').click();
  await expect.poll(top).toBe(8);
  await finger.drag({ x: 190, y: 60 }, { x: 190, y: 200 });
  await expect.poll(top).toBe(8);
  // Scrolled content takes the movement for itself.
  await finger.drag({ x: 190, y: 700 }, { x: 190, y: 300 });
  await finger.drag({ x: 190, y: 300 }, { x: 190, y: 500 });
  await expect.poll(top).toBe(8);
  await page.getByTestId('sheet-toast').scrollIntoViewIfNeeded();
  await finger.drag({ x: 190, y: 60 }, { x: 190, y: 700 });
  await expect(sheet).toHaveCount(0);

  await page.getByTestId('show-extents-sheet').click();
  await expect.poll(top).toBe(342);
  await finger.drag({ x: 190, y: 360 }, { x: 190, y: 80 });
  await expect.poll(top).toBe(50);
  await finger.drag({ x: 190, y: 70 }, { x: 190, y: 170 }, { throws: true });
  await expect.poll(top).toBe(342);
  await finger.drag({ x: 190, y: 360 }, { x: 190, y: 460 }, { throws: true });
  await expect(sheet).toHaveCount(0);
  await expect(page.getByTestId('result')).toContainText('extents-sheet: undefined');
});

test('a toast shows above a sheet, and the keyboard never covers the sheet', async ({ page }) => {
  await open(page, 'layers');
  await page.getByTestId('show-sheet').click();
  await page.getByTestId('sheet-toast').click();
  const toast = page.getByTestId('toast');
  await expect(toast).toBeInViewport({ ratio: 1 });
  const onTop = await toast.evaluate((element) => {
    element.style.pointerEvents = 'auto';
    const { left, top, width, height } = element.getBoundingClientRect();
    return document.elementFromPoint(left + width / 2, top + height / 2) === element;
  });
  expect(onTop).toBe(true);
  await expect(toast).toHaveCount(0);

  await page.getByTestId('sheet-input').focus();
  // As two fingers may leave the page.
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setPageScaleFactor', { pageScaleFactor: 1.0000001 });
  await showKeyboard(page, 444);
  const input = (await page.getByTestId('sheet-input').boundingBox())!;
  expect(input.y).toBeGreaterThan(0);
  expect(input.y + input.height).toBeLessThanOrEqual(400);
});

test('the interface language changes at once, also when it can’t be stored', async ({ page }) => {
  await open(page, 'elements', '?full');
  await page.getByTestId('language').click();
  await page.getByTestId('app-language-chinese').click();
  await expect(page.getByRole('heading', { name: '元素' })).toBeVisible();
  await expect(page.getByText('无法保存界面语言，请重试')).toBeVisible();
  expect(await page.evaluate(() => document.documentElement.lang)).toBe('zh-Hans');
});

test('pulling a page down refreshes it, and holding a book selects it', async ({ page }) => {
  await open(page, 'elements');
  const finger = await Finger.on(page);
  await expect(page.getByTestId('elements-page')).toBeInViewport({ ratio: 1 });
  await finger.drag({ x: 380, y: 90 }, { x: 20, y: 250 });
  await expect(page.locator('[data-refreshing=true]')).toHaveCount(0);
  await expect(page.getByTestId('refreshes')).toContainText('0');
  await finger.drag({ x: 190, y: 90 }, { x: 190, y: 300 });
  await expect(page.getByTestId('refreshes')).toContainText('1');

  await page.goBack();
  await page.getByTestId('open-covers').click();
  const book = page.getByTestId('book-War and Peace');
  await expect(book).toBeInViewport({ ratio: 1 });
  const { x, y } = (await book.boundingBox())!;
  await finger.hold({ x: x + 40, y: y + 60 }, 700);
  await expect(book.locator('[data-selected=true]')).toBeVisible();
  await expect(page.getByTestId('opened-book')).toBeEmpty();
  await page.getByTestId('book-Der Prozess').click();
  await expect(page.locator('[data-selected=true]')).toHaveCount(2);
});

test('a field counts characters, waits for a word that is being composed, and filters what is pasted', async ({
  page,
}) => {
  await open(page, 'inputs');
  const name = page.getByTestId('name');
  await name.fill('😀😀😀😀');
  const keyboard = await page.context().newCDPSession(page);
  await keyboard.send('Input.imeSetComposition', { text: 'ni hao ma', selectionStart: 9, selectionEnd: 9 });
  await expect(name).toHaveValue('😀😀😀😀ni hao ma');
  await expect(page.getByText('4/6')).toBeVisible();
  await keyboard.send('Input.insertText', { text: '你好吗' });
  await expect(name).toHaveValue('😀😀😀😀你好');
  await page.getByTestId('phone').fill('+86 138 0013 8000');
  await expect(page.getByTestId('phone')).toHaveValue('13800138000');
});

test('a sheet with unsaved text outlives a slip, and has the colours of the place it was opened from', async ({
  page,
}) => {
  await open(page, 'inputs');
  await expect(page.locator('meta[name=theme-color]').first()).toHaveAttribute('content', /#121416|18,? 20,? 22/);
  await page.getByTestId('write').last().click();
  const sheet = page.getByTestId('note-sheet');
  await expect(sheet).toHaveCSS('background-color', 'rgb(18, 20, 22)');
  await page.getByTestId('note').fill('a long thought');
  await page.getByTestId('sheet-barrier').click({ position: { x: 100, y: 100 } });
  await expect(page.getByTestId('note')).not.toBeFocused();
  await expect(sheet).toBeInViewport({ ratio: 1 });
  const { y } = (await sheet.boundingBox())!;
  await (await Finger.on(page)).drag({ x: 195, y: y + 10 }, { x: 195, y: 840 });
  await expect(sheet).toBeInViewport({ ratio: 1 });
  await page.getByTestId('note').fill('');
  await page.getByTestId('sheet-barrier').click({ position: { x: 100, y: 100 } });
  await expect(sheet).toHaveCount(0);
});

test('a list fills its window though nothing scrolls, and goes on only as far as the reader does', async ({ page }) => {
  await open(page, 'paging');
  await expect(page.getByTestId('row-21')).toBeAttached();
  await expect(page.getByTestId('row-30')).toHaveCount(0);
  await page.getByTestId('row-21').evaluate((row) => row.scrollIntoView());
  await expect(page.getByTestId('row-30')).toBeAttached();
});

test('a chart of many days scrolls under the finger, and only a tap or a hold chooses a day', async ({ page }) => {
  await open(page, 'charts');
  await page.getByTestId('chart-days').click();
  await page.getByTestId('chart-days-300').click();
  await expect(page.getByTestId('choice-sheet')).toHaveCount(0);
  const finger = await Finger.on(page);
  const scroller = page.getByTestId('reading-chart-scroll');
  const y = (await scroller.boundingBox())!.y + 60;
  await finger.drag({ x: 300, y }, { x: 100, y: y + 5 });
  await expect(page.getByTestId('reading-chart-day-2026-03-02')).not.toBeInViewport();
  await finger.hold({ x: 200, y }, 700);
  await expect(page.getByTestId('reading-chart-detail')).toHaveText(/^3\/1\d · Daily details$/);
  await page.goBack();
  await expect(page.getByTestId('reading-chart-detail')).toHaveCount(0);

  const daily = page.getByTestId('daily-activity-chart');
  const bars = (await daily.getByRole('img').boundingBox())!;
  const newest = { x: bars.x + bars.width - 10, y: bars.y + 50 };
  await finger.drag(newest, { ...newest, y: newest.y - 100 });
  await expect(daily).toContainText('Daily average');
  await page.touchscreen.tap(newest.x, newest.y);
  await expect(daily).toContainText('33 times12/26View totals');
  await page.touchscreen.tap(newest.x, newest.y);
  await expect(daily).toContainText('Daily average');
});
