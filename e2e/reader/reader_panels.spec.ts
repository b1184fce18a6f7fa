/*
 * Opens the reader from the shelf and works its panels with a simulated finger: contents, search,
 * progress, settings, automatic paging and the menu with more actions. Many sheets close when they
 * are pulled down, so several steps drag a control inside a sheet and check whether the sheet is
 * still there. The helpers find points on elements at rest and record what is written to the
 * settings store. Each test is one long session in which a step needs the panel that the step
 * before left open.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, test } from '../testing/app.ts';
import { leaveBook, novel, openFromShelf, showBars, startReading, tile } from '../testing/reading_screen.ts';
import { Finger, showKeyboard, type TouchPoint } from '../testing/touch.ts';

// The tests compare texts such as “1 result” and “Finished”, which depend on the language.
test.use({ locale: 'en-US' });

/** A point on the middle line of an element that has come to rest; `part` is its share of the width. */
async function pointOn(element: Locator, part = 0.5): Promise<TouchPoint> {
  // A trial hover does nothing but Playwright's checks, among them that the element has stopped
  // moving. Without it, the box could be measured while a sheet still slides in, and the finger
  // would miss.
  await element.hover({ trial: true });
  const { x, y, width, height } = (await element.boundingBox())!;
  return { x: x + width * part, y: y + height / 2 };
}

const below = ({ x, y }: TouchPoint, distance: number): TouchPoint => ({ x, y: y + distance });

/** Gives a function that tells what has been stored as the reader's settings since it was last asked. */
async function watchSettings(page: Page): Promise<() => Promise<unknown[]>> {
  // Replaces `put` for all object stores of the page that is loaded now. Writes made before this
  // call are missing, and a reload brings the browser's own `put` back, so the returned function
  // is of use only until then.
  const writes = await page.evaluateHandle(() => {
    const written: unknown[] = [];
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = function (value, key) {
      if (key === 'reader_settings') written.push(JSON.parse(value));
      // The real write still has to happen, on the same store: hence `function` and not an arrow,
      // which would have no store as its `this`.
      return put.call(this, value, key);
    };
    return written;
  });
  // `splice(0)` hands over the entries and empties the list in one step, so each write is told
  // once.
  return () => writes.evaluate((written) => written.splice(0));
}

test('contents and search lead into the book; neither thumb nor field pulls their sheet away', async ({ page }) => {
  await startReading(page, novel(40));
  const finger = await Finger.on(page);
  const text = page.getByTestId('reader-text');
  const panel = page.getByTestId('toc-panel');
  await showBars(page);
  await page.getByTestId('chrome-toc').tap();

  // The thumb goes down by 340 and is thrown, which is also how one would pull a sheet away. That
  // the scrollbar can still be read afterwards shows that the sheet stayed.
  const thumb = await pointOn(panel.getByRole('scrollbar'));
  await finger.drag(thumb, below(thumb, 340), { throws: true });
  // Any value from 45 to 59 will do, as the exact one depends on the layout.
  await expect(panel.getByRole('scrollbar')).toHaveAttribute('aria-valuenow', /^(4[5-9]|5\d)$/);
  await page.getByTestId('toc-go-bottom').tap();
  await expect(page.getByTestId('toc-go-top')).toBeVisible();
  await panel.getByText('Chapter 39').tap();
  await expect(text).toContainText('Paragraph 39.1 of');
  await expect(panel).toHaveCount(0);

  await page.getByTestId('chrome-toc').tap();
  // Opened again, the list has to mark the chapter that the tap led to, not the one where reading
  // began.
  await expect(panel.locator('[aria-current=true]')).toContainText('Chapter 39');
  await page.getByTestId('toc-tab-search').tap();
  await showKeyboard(page, 336);
  await page.keyboard.type('long story');
  await expect(page.getByTestId('book-search-limited')).toBeAttached();
  await page.getByTestId('book-search-cancel').tap();
  await showKeyboard(page, 0);
  await page.getByTestId('chrome-toc').tap();

  await page.getByTestId('chrome-more').tap();
  await page.getByTestId('more-action-search').tap();
  const field = page.getByTestId('book-search-field');
  await expect(field).toBeFocused();
  await page.keyboard.type('samovar');
  await expect(page.getByTestId('book-search-empty')).toHaveText('No results for “samovar”');
  // The field must outlive a pull of 600 that starts on it: the next line fills the same field.
  const onField = await pointOn(field);
  await finger.drag(onField, below(onField, 600));
  await field.fill('Paragraph 7.29');
  // The pattern is anchored at both ends, so that “21 results” or “1 results” wouldn't pass.
  await expect(page.getByRole('status').filter({ hasText: /^1 result$/ })).toBeAttached();
  await page.getByTestId('book-search-results').getByRole('button').tap();
  await expect(text).toContainText('Paragraph 7.29 of');
  await expect(field).toHaveCount(0);
  await expect(page.getByTestId('chrome-top')).toBeHidden();
});

test('the progress slider jumps where the finger lifts, leads back, and a look at the end finishes nothing', async ({
  page,
}) => {
  await startReading(page);
  const finger = await Finger.on(page);
  const text = page.getByTestId('reader-text');
  const slider = page.getByTestId('progress-slider');
  await showBars(page);
  // Only a panel that opens on counted pages offers the way back.
  await page.getByTestId('chrome-toc').tap();
  // A row's page number follows its title without a gap, so digits right after “Chapter 12” mean
  // that the count has come as far as the last chapter. Counting takes a while, hence the long
  // timeout.
  await expect(page.getByTestId('toc-list')).toContainText(/Chapter 12\d+/, { timeout: 20_000 });
  await page.getByTestId('chrome-progress').tap();
  await expect(slider.getByRole('slider')).toHaveAttribute('aria-valuetext', /^1 \/ \d+$/);
  // The slider is reached by Tab here, which shows that it's within reach of the keyboard as soon
  // as the panel is open.
  await page.keyboard.press('Tab');
  await expect(slider.getByRole('slider')).toBeFocused();

  // Sideways first, then far down: the sheet stays.
  const [start, middle] = [await pointOn(slider, 0.1), await pointOn(slider, 0.54)];
  // The touch is made of single steps because the finger must turn a corner: along the bar to 0.54
  // of its width, then 120 down. The preview has to be checked before the finger lifts, as it's
  // gone afterwards.
  await finger.touch('touchStart', [start]);
  await finger.moveTo(start, middle);
  await finger.moveTo(middle, below(middle, 120));
  await expect(page.getByTestId('progress-drag-preview')).toContainText(/\d+ \/ \d+Chapter 7/);
  await finger.touch('touchEnd');
  await expect(text).toContainText('Paragraph 7.');
  await expect(page.getByTestId('progress-drag-preview')).toHaveCount(0);

  // The last chapter has its layout when the end page comes: nothing else has the canvas over it painted again.
  await slider.tap({ position: { x: 310, y: 20 } });
  // Both taps are measured from the slider's own left edge: 310 still falls into the last chapter,
  // 345 onto the end page.
  await expect(text).toContainText('Paragraph 12.');
  await slider.tap({ position: { x: 345, y: 20 } });
  await expect(page.getByTestId('reader-end-detail-page')).toBeInViewport();
  // Takes the same part of the screen with the pulled page hidden or shown. An empty value removes
  // the inline style again, so the order below, hidden first and then shown, leaves the page as it
  // was.
  const seen = async (visibility: string) => {
    await page
      .getByTestId('reader-pulled-page')
      .evaluate((element, value) => (element.style.visibility = value), visibility);
    return page.screenshot({ clip: { x: 0, y: 60, width: 390, height: 400 } });
  };
  // Equal pictures mean that hiding the pulled page changes nothing one can see there. It's polled
  // because the canvas may be painted a little later.
  await expect.poll(async () => (await seen('hidden')).equals(await seen(''))).toBe(true);
  await page.getByTestId('progress-previous-marker').tap();
  // The marker leads back to the place before both the drag and the taps, not just to the one
  // before the last tap.
  await expect(text).toContainText('Paragraph 1.1 of');
  await expect(page.getByTestId('progress-previous-hint')).toBeVisible();

  // One page, and not a second one by the page's own keys.
  await slider.getByRole('slider').press('ArrowRight');
  await expect(text).not.toContainText('Paragraph 1.1 of');
  // Were the key handled by the slider and by the page as well, this would say 3.
  await expect(slider.getByRole('slider')).toHaveAttribute('aria-valuetext', /^2 \//);

  await page.getByTestId('progress-reading-detail').tap();
  await expect(page.getByRole('dialog', { name: 'Reading details' })).toBeVisible();
  // The browser's back closes the dialog alone; the panel beneath it is still there to be
  // dismissed by the next tap.
  await page.goBack();
  await page.getByTestId('settings-panel-dismiss').tap({ position: { x: 195, y: 200 } });
  await leaveBook(page);
  // The end page was open for a moment, yet the shelf must show a share of the book and not call
  // it finished.
  await expect(tile(page, 'A Long Story')).toContainText('%');
  await expect(tile(page, 'A Long Story')).not.toContainText('Finished');
});

test('a drag of a setting is stored once, and what the panels set is there after a reload', async ({ page }) => {
  await startReading(page, novel(2));
  const finger = await Finger.on(page);
  const written = await watchSettings(page);
  await showBars(page);
  await page.getByTestId('chrome-settings').tap();
  const size = page.getByTestId('settings-font-size');
  await finger.drag(await pointOn(size, 0.1), await pointOn(size, 0.99), { throws: true });
  // The list must hold exactly one entry, so a write for each step of the drag would fail. Since
  // each poll empties the list, a single write can't be counted twice.
  await expect.poll(written).toMatchObject([{ fontSize: 28 }]);

  await page.getByTestId('settings-entry-indent').tap();
  await expect(page.getByTestId('chrome-bottom')).toHaveCount(0);
  // The bar that held the focus is gone, and the focus must have moved to something in the sheet
  // instead of getting lost.
  await expect(page.getByTestId('reader-bottom-chrome').locator(':focus')).toHaveCount(1);
  const spacing = page.getByTestId('settings-paragraph-spacing');
  await spacing.tap();
  await expect(spacing).not.toBeChecked();
  await page.getByTestId('indent-card-flush').tap();
  // `force` leaves out Playwright's checks, such as whether the control is enabled. What counts is
  // the outcome below: spacing is on in the end, though the first tap turned it off.
  await spacing.tap({ force: true });
  await page.getByTestId('sub-panel-back').tap();
  await page.getByTestId('chrome-brightness').tap();
  await page.getByTestId('theme-color-night').tap();
  await expect(page.locator('html')).toHaveCSS('color-scheme', 'dark');
  // A tap without a position lands in the middle of the slider, which gives the brightness of 0.5
  // expected below.
  await page.getByTestId('brightness-slider').tap();
  await page.getByTestId('chrome-brightness').tap();

  await page.getByTestId('chrome-more').tap();
  await page.getByTestId('more-action-translation').tap();
  await page.getByTestId('translation-double-tap').tap();
  await page.getByTestId('tap-action-double-speak').tap();
  await page.goBack();
  await expect(page.getByTestId('translation-double-tap')).toContainText('Read sentence aloud');
  // Every write holds the settings as a whole, so the last one has to include what was set several
  // panels earlier.
  expect((await written()).at(-1)).toMatchObject({ textIndent: false, paragraphSpacing: true, brightness: 0.5 });

  await page.reload();
  await openFromShelf(page, 'A Long Story');
  // Brightness 0.5 comes back as a dimmer of opacity 0.35: the dimmer doesn't simply take the
  // missing half.
  await expect(page.getByTestId('screen-dimmer')).toHaveCSS('opacity', '0.35');
  await showBars(page);
  await page.getByTestId('chrome-settings').tap();
  await expect(size).toContainText('28');
});

test('the speed of automatic paging follows a finger along its bar, not one that pulls the sheet', async ({ page }) => {
  await startReading(page, novel(2));
  const finger = await Finger.on(page);
  await showBars(page);
  await page.getByTestId('chrome-progress').tap();
  await page.getByTestId('progress-auto-page').tap();
  await page.getByTestId('auto-page-fab').tap();
  const bar = page.getByTestId('auto-page-speed');
  // Both drags start at this point. The one along the bar sets the speed; the one downwards closes
  // the sheet, and must not set the speed that belongs to the point where it began.
  const slowest = await pointOn(bar, 0.1);
  await finger.drag(slowest, await pointOn(bar, 0.7));
  await finger.drag(slowest, below(slowest, 200));
  await expect(bar).toHaveCount(0);

  await page.getByTestId('auto-page-fab').tap();
  // 2.0 comes from the first drag, which ended at 0.7 of the bar.
  await expect(bar.getByRole('button', { pressed: true })).toHaveText('2.0');
  await page.setViewportSize({ width: 300, height: 650 });
  // On a screen only 300 wide, the last choices of the row must still fit.
  await expect(page.getByTestId('auto-guide-yellow')).toBeInViewport({ ratio: 0.99 });
  await page.getByTestId('auto-page-close').tap();
  await expect(page.getByTestId('auto-page-progress')).toHaveCount(0);
});

test('“Time and battery” fills the screen, and isn’t offered where a browser can’t', async ({ page }) => {
  await startReading(page, novel(1));
  await showBars(page);
  await page.getByTestId('chrome-more').tap();
  await page.getByTestId('more-showStatusBar').tap();
  // Entering and leaving full screen takes the browser some time, so both are polled.
  await expect.poll(() => page.evaluate(() => document.fullscreenElement !== null)).toBe(true);
  await page.getByTestId('more-showStatusBar').tap();
  await expect.poll(() => page.evaluate(() => document.fullscreenElement !== null)).toBe(false);

  // As on iPhones.
  await page.evaluate(() => Object.defineProperty(document, 'fullscreenEnabled', { value: undefined }));
  // The panel is closed and opened again, so that it's built with the changed property.
  await page.keyboard.press('Escape');
  await expect(page.getByTestId('more-panel')).toHaveCount(0);
  await page.getByTestId('chrome-more').tap();
  // Waits for a neighbour in the same panel first. Otherwise the missing entry could just mean
  // that the panel isn't there yet.
  await expect(page.getByTestId('more-tapLeftNext')).toBeVisible();
  await expect(page.getByTestId('more-showStatusBar')).toHaveCount(0);
});
