/*
 * Checks the learning tab: its overview of books and days, its list of words, and how both follow
 * reading, deletion and the date. The tests with many books and words fill the device's storage
 * before the app starts, while the others begin with an empty record and read a book under a
 * controlled clock. Where time matters, the clock is installed before the app is opened, so that
 * the app's dates and timers come from it.
 */
import type { Locator, Page } from '@playwright/test';
import { bookOf, openStore, range } from '../src/data/reading/testing/reading_in_tests.ts';
import { LocalVocabRepository } from '../src/data/vocab/local_vocab_repository.ts';
import { VocabDraft } from '../src/data/vocab/vocab_draft.ts';
import { WordTranslationActivityStore } from '../src/data/vocab/word_translation_activity.ts';
import { expect, startApp, test, top } from './testing/app.ts';
import { leaveBook, openFromShelf, startReading } from './testing/reading_screen.ts';
import { Finger } from './testing/touch.ts';

test.use({ locale: 'en-US' });

/** Starts the app on a device with 30 books read, the last of them in French, and 60 words. */
async function startAsReader(page: Page): Promise<void> {
  // The app's own stores write the books, reading and words here in the test process; what they
  // left on this device is then carried into the browser.
  const { store, session, device } = openStore({ localOnly: true });
  for (let i = 1; i <= 30; i++) {
    await store.ensureRound(bookOf(`imp_${i}`, { title: `Novel ${i}`, language: i === 30 ? 'fr' : 'en' }));
    await store.recordRead(`imp_${i}`, [range(1, 1, 0, 6000)], 60);
  }
  for (let i = 1; i <= 60; i++)
    await new LocalVocabRepository(session, device).add(new VocabDraft({ surface: `word${i}` }));
  await new WordTranslationActivityStore(session, device).record({ surface: 'word60', sourceLang: 'en' });

  // A helper page of the same origin fills the storage, so the app finds everything there at its
  // first start.
  await page.goto('/e2e/pages/storage.html');
  await page.waitForFunction(() => 'storageTools' in window);
  // Plain objects, because a Map would lose its entries on the way through `evaluate`.
  const stored = {
    preferences: Object.fromEntries(device.stored.preferences),
    records: Object.fromEntries(device.stored.records),
  };
  await page.evaluate(async ({ preferences, records }) => {
    const storage = await window.storageTools.openDeviceStorage();
    await Promise.all([storage.preferences.setAll(preferences), storage.records.setAll(records)]);
  }, stored);
  await startApp(page);
}

const tiles = (page: Page): Locator => page.locator('[data-testid^="learning-book-imp_"]');
/**
 * Finds the whole row by the word in it. `exact` matters, as `word3` would otherwise also match
 * `word30`.
 */
const word = (page: Page, text: string): Locator =>
  page.locator('[data-testid^="vocab-dismiss-"]', { has: page.getByText(text, { exact: true }) });

test('the overview is filtered, tells the numbers of a day, and keeps its place on a wide screen', async ({ page }) => {
  await startAsReader(page);
  await page.getByTestId('tab-learning').click();
  await expect(tiles(page)).toHaveCount(28);
  await page.getByTestId('learning-lang-filter').click();
  await page.getByTestId('learning-lang-fr').click();
  await expect(tiles(page)).toHaveText([/Novel 30French/]);
  // With the French filter on, only Novel 30 counts towards the day: 6000 characters, shown as
  // about 1000 words. All 30 books would make 180000.
  await page.locator('[data-testid^="reading-chart-day-"]').last().click();
  await expect(page.getByRole('dialog', { name: /Daily details/ })).toContainText('About 1000 words (6000 characters)');
  await page.goBack();

  await page.getByTestId('learning-lang-filter').click();
  await top(page).getByTestId('learning-lang-all').click();
  // Of the 30 books 28 are drawn at first. Bringing the last of them, index 27, into view draws
  // the rest, and the wide layout must keep all 30.
  await tiles(page).nth(27).scrollIntoViewIfNeeded();
  await expect(tiles(page)).toHaveCount(30);
  await page.setViewportSize({ width: 1280, height: 800 });
  await expect(page.getByTestId('learning-wide-overview')).toBeVisible();
  await expect(tiles(page)).toHaveCount(30);

  // A finger that goes down scrolls the column under it back, and doesn't pull.
  const last = tiles(page).last();
  await last.scrollIntoViewIfNeeded();
  await (await Finger.on(page)).drag({ x: 900, y: 200 }, { x: 900, y: 600 });
  await expect(last).not.toBeInViewport();
  await expect(page.getByTestId('learning-chart-card')).toBeInViewport({ ratio: 1 });
});

test('a word is swiped away where the list stands, after a question; the Me tab leads to both views', async ({
  page,
}) => {
  await startAsReader(page);
  await page.getByTestId('tab-me').click();
  await page.getByTestId('me-translation-stats').click();
  await expect(page.getByTestId('daily-activity-chart')).toBeInViewport({ ratio: 1 });
  await expect(word(page, 'word60')).toContainText('Translations: 1 (this device)');

  const finger = await Finger.on(page);
  const swipe = async (row: Locator, from: number, to: number) => {
    // Measured at each swipe, since scrolling and deletion move the rows. The finger sinks 6
    // pixels on a way of 240 or 300, which must still count as sideways.
    const y = (await row.boundingBox())!.y + 20;
    await finger.drag({ x: from, y }, { x: to, y: y + 6 });
  };
  await word(page, 'word41').scrollIntoViewIfNeeded();
  await word(page, 'word30').scrollIntoViewIfNeeded();
  // The button asks the same question as the swipe. Cancelling it must leave the row, and the list
  // where it stood.
  await page.getByRole('button', { name: 'Delete “word30”' }).press('Enter');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect(word(page, 'word30').getByText('word30')).toBeInViewport();
  await expect(page.getByTestId('vocab-delete-dialog')).toHaveCount(0);
  await swipe(word(page, 'word30'), 340, 100);
  await page.getByTestId('vocab-delete-confirm').click();
  await expect(word(page, 'word30')).toHaveCount(0);
  await expect(word(page, 'word31')).toBeInViewport();

  // A swipe to the right deletes nothing but turns to the other tab. On the way back the list must
  // still stand at `word31`.
  await swipe(word(page, 'word31'), 40, 340);
  await expect(page.getByRole('tab', { selected: true })).toHaveText('Reading overview');
  await page.getByRole('tab', { name: 'Lookups and translations' }).click();
  await expect(word(page, 'word31')).toBeInViewport({ ratio: 1 });
  await page.getByTestId('tab-me').click();
  await page.getByTestId('me-time').click();
  await expect(page.getByTestId('learning-chart-card')).toBeInViewport({ ratio: 1 });
});

test('reading from a tile moves its numbers, and its details finish the book and begin it again', async ({ page }) => {
  await page.clock.install();
  await startApp(page);
  // The clock reads `10` as ten seconds and `01:00` as one minute. The reading phase is awaited
  // first, so the time doesn't run while the book is still opening.
  const read = async (time: string) => {
    await expect(page.getByTestId('reader')).toHaveAttribute('data-phase', 'reading', { timeout: 20_000 });
    await page.clock.runFor(time);
    await leaveBook(page);
  };
  await page.getByTestId('tab-learning').click();
  await expect(page.getByText('No data yet')).toBeVisible();
  await page.getByTestId('tab-read').click();
  await page.locator('[data-testid^="shelf-tile-"]').click();
  await read('10');

  await page.getByTestId('tab-learning').click();
  // An installed clock also moves on by itself, so the exact number of seconds can't be foretold.
  await expect(tiles(page)).toContainText(/Read \d+s/);
  await page.getByRole('button', { name: /^Open / }).click();
  await read('01:00');
  // The ten seconds from before and this minute make a little over 70 seconds, shown as 1m.
  await expect(tiles(page)).toContainText('Read 1m');

  // Both clicks happen in one call, before the test could wait for anything between them; still
  // only one sheet may open.
  await tiles(page).evaluate((tile: HTMLElement) => [tile.click(), tile.click()]);
  await page.getByTestId('reading-detail-status-finished').click();
  await expect(page.getByTestId('learning-book-sheet')).toHaveCount(1);
  await expect(page.getByTestId('reading-detail-status-finished')).toHaveText('Finished (1)');
  await expect(tiles(page)).toContainText('Completed 1 time ');
  await page.getByTestId('reading-detail-action-reread').click();
  await read('05');
  await tiles(page).click();
  await expect(page.getByTestId('reading-detail-status-reading')).toHaveAttribute('aria-pressed', 'true');
  // One round is the finished one, the other was begun by reading again.
  await expect(page.locator('[data-testid^="reading-chart-round-"]')).toHaveCount(2);
});

test.describe('over midnight', () => {
  // Fixes where midnight lies, so that the days in the test ids agree with the UTC times set
  // below.
  test.use({ timezoneId: 'UTC' });

  test('the tab in sight turns to the new day, also when it comes back from the background', async ({ page }) => {
    await page.clock.install({ time: '2026-01-31T20:00Z' });
    await startReading(page);
    await page.touchscreen.tap(382, 800);
    await page.clock.runFor('01:01');
    await leaveBook(page);
    await page.getByTestId('tab-guide').click();
    await expect(page.getByTestId('home-continue')).toContainText('1 min today');
    // Sets the date without firing any timer, so the new day can show only through the return to
    // the foreground that follows.
    await page.clock.setSystemTime('2026-02-01T08:00Z');
    await page.evaluate(() => {
      for (const value of ['hidden', 'visible']) {
        // An own property hides the document's read-only one, and `configurable` lets the second
        // round define it again. The value is set before the event, because listeners read it
        // then.
        Object.defineProperty(document, 'visibilityState', { value, configurable: true });
        document.dispatchEvent(new Event('visibilitychange'));
      }
    });
    await expect(page.getByTestId('home-continue')).toContainText('0 min today');

    await page.getByTestId('tab-learning').click();
    const lastDay = page.locator('[data-testid^="reading-chart-day-"]').last();
    await expect(lastDay).toHaveAttribute('data-testid', 'reading-chart-day-2026-02-01');
    // From 08:00 this leads to just after midnight on 2 February. No visibility event comes with
    // it, so a timer in the app has to turn the day.
    await page.clock.fastForward('16:00:01');
    await expect(lastDay).toHaveAttribute('data-testid', 'reading-chart-day-2026-02-02');
  });
});

test('nothing is drawn again and again where nobody touches anything', async ({ page }) => {
  // Counts running CSS transitions and animations as well as scripted ones. Polling lets those
  // that end run out, while an endless one never lets the count reach 0.
  const moving = () =>
    page.evaluate(() => document.getAnimations().filter(({ playState }) => playState === 'running').length);
  await startReading(page);
  await leaveBook(page);
  // `read` comes last because the next step opens a book from the shelf.
  for (const tab of ['learning', 'guide', 'read']) {
    await page.getByTestId(`tab-${tab}`).click();
    await expect.poll(moving, tab).toBe(0);
  }
  await openFromShelf(page, 'A Long Story');
  await expect.poll(moving, 'a book').toBe(0);
});
