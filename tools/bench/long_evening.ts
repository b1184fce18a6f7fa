/*
 * Reads books in the built app as a person would and reports how much memory the page's process
 * keeps. One window opens the same book again and again, a second one reads thirty different
 * books; both are measured on the shelf, after garbage collection, so that what remains is not the
 * open book. The first window is closed before the second starts. The pauses are part of the
 * method: keys and taps are sent blindly, and the app needs time to answer them.
 */
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { startApp } from '../../e2e/testing/app.ts';
import { chooseFile, leaveBook, tile } from '../../e2e/testing/reading_screen.ts';
import { corpus } from '../corpus.ts';
import { report } from './figures.ts';
import { measureInBrowser } from './measure_in_browser.ts';
import { forgetTraffic, OwnMemory } from './own_memory.ts';

/**
 * One window that many books are read in. Phones end a page that holds too much memory of its own, and the reader sees
 * the app start anew.
 */

const books = [
  'books/war-and-peace.epub',
  'samples/moby-dick.epub',
  'books/hongloumeng.zh.txt',
  'books/live-manual.fr.epub',
  'samples/childrens-literature.epub',
  'books/trois-mousquetaires.fr.txt',
  'samples/regime-anticancer-arabic.epub',
  'heavy/mahabharata.epub',
  'books/live-manual.ja.epub',
  'samples/haruko-jpeg.epub',
  'chapters/en-persuasion.txt',
  'samples/wasteland-otf-obf.epub',
  'idpf/epub30-test-0103.epub',
  'samples/linear-algebra.epub',
  'books/don-quijote.es.txt',
  'samples/cc-shared-culture.epub',
  'books/live-manual.de.epub',
  'samples/israelsailing.epub',
  'samples/kusamakura-preview.epub',
  'chapters/de-effi-briest.txt',
  'samples/internallinks.epub',
  'samples/sous-le-vent.epub',
  'books/live-manual.en.epub',
  'samples/wasteland-woff-obf.epub',
  'chapters/fr-madame-bovary.txt',
  'samples/cole-voyage-of-life.epub',
  'chapters/es-la-regenta.txt',
  'idpf/epub30-test-0100.epub',
  'books/live-manual.es.epub',
  'chapters/en-the-woman-in-white.txt',
];
const turnsPerBook = 30;
const turnsPerWord = 4;

await measureInBrowser(
  Number(process.argv[2] ?? 4195),
  async (browser, origin) => {
    const start = async () => {
      const phone = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 3, hasTouch: true };
      // A page made straight from the browser has a context of its own, so the second window
      // starts without the first one's book.
      const page = await browser.newPage({ ...phone, baseURL: origin, serviceWorkers: 'block' });
      await startApp(page);
      return { page, memory: await OwnMemory.watch(page) };
    };
    await openAgain(await start());
    await readAll(await start());
  },
  { configFile: 'vite.config.ts' },
);
process.exit(0);

interface App {
  readonly page: Page;
  readonly memory: OwnMemory;
}

/** A book with fonts of its own. */
async function openAgain({ page, memory }: App): Promise<void> {
  await importBook(page, 'samples/moby-dick.epub');
  const onShelf: number[] = [];
  // Importing opens the book the first time, and the click at the end of each round opens it
  // again. Entry 1 is thus the shelf after two openings and the last entry after twelve; what the
  // first openings load for good stays out of the difference.
  for (let i = 0; i < 12; i++) {
    await readOn(page, 2);
    onShelf.push(await memory.atRest());
    await tile(page, 'Moby-Dick').click();
  }
  report('on the shelf after 12 openings of one book beyond that after 2', onShelf.at(-1)! - onShelf[1]!, 10, 'MB');
  await page.close();
}

async function readAll({ page, memory }: App): Promise<void> {
  const onShelf: number[] = [];
  for (const path of books) {
    await importBook(page, path);
    await readOn(page);
    onShelf.push(await memory.atRest());
  }
  // Five books mean entry 4. The list above must keep at least 30 books, or the last figure is
  // undefined.
  const [few, some, all] = [5, 15, 30].map((count) => onShelf[count - 1]!);
  report('the page’s own memory on the shelf after 5 books', few!, 250, 'MB');
  report('after 15', some!, 250, 'MB');
  report('after 30', all!, 250, 'MB');
  report('after 30 beyond that after 5', all! - few!, 50, 'MB');
  console.log(`at its peak ${Math.round(memory.peak)} MB`);
}

async function importBook(page: Page, path: string): Promise<void> {
  // Repeated for each book, as it reaches only the network sessions that exist at the time of the
  // call.
  await forgetTraffic(page);
  await chooseFile(page, join(corpus!, path));
  await page.getByTestId('import-confirm').click();
}

/** Turns pages forth and back, looks words up on the way, and returns to the shelf. */
async function readOn(page: Page, turns = turnsPerBook): Promise<void> {
  await page.locator('[data-phase=reading]').waitFor();
  // The first half of the turns goes forward and the second half back: 15 and 15 by default, one
  // and one when called with 2.
  for (let i = 0; i < turns; i++) {
    // Some books are short.
    await page.keyboard.press(i < turns / 2 ? 'PageDown' : 'PageUp');
    await page.waitForTimeout(100);
    // Words are looked up on turns 0, 4, 8 and so on, which makes eight taps in 30 turns.
    if (i % turnsPerWord > 0) continue;
    await page.waitForTimeout(500);
    // The spot wanders so that different words are hit: turn 4 taps at 240, 340 and turn 28 at
    // 210, 580, well inside the window.
    await page.touchscreen.tap(120 + 30 * (i % 5), 300 + 10 * i);
    await page.waitForTimeout(700);
    await uncover(page);
  }
  // A card that came too late for the last check is closed here, before the way back to the shelf.
  await page.waitForTimeout(1000);
  await uncover(page);
  await leaveBook(page);
}

/** Closes the word's card, or the bars that a tap beside the words has brought. */
async function uncover(page: Page): Promise<void> {
  // Each is looked for only after the Escape for the one before, so a single key press is not sent
  // twice for nothing.
  for (const id of ['reader-translation-card', 'chrome-top']) {
    if (await page.getByTestId(id).isVisible()) await page.keyboard.press('Escape');
  }
}
