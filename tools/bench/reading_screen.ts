/*
 * Times the reading screen in a browser: from the tap on a shelf tile to the first page, from a
 * tap in the text to its card, and through a drag of the contents panel. One page goes through the
 * stages in order, and each leaves it where the next begins: every timed opening ends back on the
 * shelf, then the book stays open for the cards and the panel. Only the first opening figure is
 * taken at full speed; the throttle set after it holds for the rest.
 */
import { join } from 'node:path';
import type { Browser, Page } from '@playwright/test';
import { startApp } from '../../e2e/testing/app.ts';
import { firstScreenScript } from '../../e2e/testing/first_screen.ts';
import {
  importAndRead,
  leaveBook,
  openFromShelf,
  showBars,
  tapToCard,
  tile,
} from '../../e2e/testing/reading_screen.ts';
import { corpus } from '../corpus.ts';
import { medianOf, report, slowdown } from './figures.ts';
import { measureInBrowser } from './measure_in_browser.ts';
import { dragPanel } from './panel_drag.ts';

const title = 'War and Peace';

await measureInBrowser(
  Number(process.argv[2] ?? 4194),
  async (browser, origin) => {
    const page = await appWithBook(browser, origin);
    const opening = () => medianOf(() => tapToFirstPage(page));
    report('tap on a 3 MB book to its first page, in the whole reading screen', await opening(), 150);
    const cdp = await page.context().newCDPSession(page);
    await cdp.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
    report(`the same, ${slowdown} times slowed`, await opening(), 300);

    await openFromShelf(page, title);
    await showRunningText(page);
    const card = () => tapToCard(page, { x: 195, y: 600 });
    report(
      `a tap known to be single to a book's first card with its entry, ${slowdown} times slowed`,
      await card(),
      100,
    );
    // Has to follow the single tap above, or the first card would fall into this median.
    report('the same for the cards after it', await medianOf(card, 9), 100);

    await page.keyboard.press('Escape');
    await showContents(page);
    const { work, late, redrawn } = await dragPanel(page, cdp);
    report(`the page's thread in a frame while the contents are dragged, ${slowdown} times slowed`, work, 1000 / 60);
    // late is a share: 57 frames where 60 were due give 0.05, reported as 5.
    report('frames of 60 a second that come late in it', late * 100, 5, '%');
    report('elements that are drawn anew in it', redrawn, 0, '');
  },
  { configFile: 'vite.config.ts' },
);
process.exit(0);

async function showContents(page: Page): Promise<void> {
  await showBars(page);
  await page.getByTestId('chrome-toc').click();
}

async function showRunningText(page: Page): Promise<void> {
  await showContents(page);
  await page.getByText('XII', { exact: true }).first().click();
  await page.keyboard.press('Escape');
  // The pages of the whole book are counted.
  await page.waitForTimeout(15_000);
}

/** The app itself with a book of 3 MB on its shelf, which it has opened once: the text library is there. */
async function appWithBook(browser: Browser, origin: string): Promise<Page> {
  const options = { baseURL: origin, viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, hasTouch: true };
  const page = await browser.newPage({ ...options, serviceWorkers: 'block' });
  await startApp(page);
  report('JavaScript of the first screen, gzipped', (await firstScreenScript(page)).size / 1000, 145, 'KB');
  // corpus must be set, as join throws a TypeError on undefined.
  await importAndRead(page, join(corpus!, 'books/war-and-peace.epub'));
  await leaveBook(page);
  await tapToFirstPage(page);
  return page;
}

/** Milliseconds from the tap on the shelf to the frame that shows the first page in the whole reading screen. */
async function tapToFirstPage(page: Page): Promise<number> {
  await tile(page, title).waitFor();
  // evaluateHandle waits for a promise that is returned bare, and the tap below would then never
  // come. Wrapped in an object it comes back still pending, with the listeners in place before the
  // tap.
  const measurement = await page.evaluateHandle(() => {
    let tap = 0;
    // Captured at the window, the click is timed before handlers on the tile itself run.
    addEventListener('click', () => (tap = performance.now()), { once: true, capture: true });
    const time = new Promise<number>((resolve) => {
      const observer = new MutationObserver(() => {
        if (!document.querySelector('[data-phase=reading]')) return;
        observer.disconnect();
        requestAnimationFrame(() => resolve(performance.now() - tap));
      });
      // Without childList, only a changed attribute wakes the observer: an element must turn to
      // the reading phase while it is already in the document.
      observer.observe(document.body, { subtree: true, attributeFilter: ['data-phase'] });
    });
    return { time };
  });
  await tile(page, title).tap();
  // Here the promise is returned bare, so evaluate waits until the first page has shown.
  const time = await measurement.evaluate((running) => running.time);
  await page.waitForTimeout(1000);
  await leaveBook(page);
  // The thread for the next book starts.
  await page.waitForTimeout(1000);
  return time;
}
