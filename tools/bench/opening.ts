import { join } from 'node:path';
import type { Browser, Page } from '@playwright/test';
import { importAndRead, leaveBook, tile } from '../../e2e/reading_screen.ts';
import { startApp } from '../../e2e/testing.ts';
import { corpus } from '../corpus.ts';

const title = 'War and Peace';

/** The app itself with a book of 3 MB on its shelf, which it has opened once: the text library is there. */
export async function appWithBook(browser: Browser, origin: string): Promise<Page> {
  const options = { baseURL: origin, viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, hasTouch: true };
  const page = await browser.newPage({ ...options, serviceWorkers: 'block' });
  await startApp(page);
  await importAndRead(page, join(corpus!, 'books/war-and-peace.epub'));
  await leaveBook(page);
  await tapToFirstPage(page);
  return page;
}

/** Milliseconds from the tap on the shelf to the frame that shows the first page in the whole reading screen. */
export async function tapToFirstPage(page: Page): Promise<number> {
  await tile(page, title).waitFor();
  const measurement = await page.evaluateHandle(() => {
    let tap = 0;
    addEventListener('click', () => (tap = performance.now()), { once: true, capture: true });
    const time = new Promise<number>((resolve) => {
      const observer = new MutationObserver(() => {
        if (!document.querySelector('[data-phase=reading]')) return;
        observer.disconnect();
        requestAnimationFrame(() => resolve(performance.now() - tap));
      });
      observer.observe(document.body, { subtree: true, attributeFilter: ['data-phase'] });
    });
    return { time };
  });
  await tile(page, title).tap();
  const time = await measurement.evaluate((running) => running.time);
  await page.waitForTimeout(1000);
  await leaveBook(page);
  // The thread for the next book starts.
  await page.waitForTimeout(1000);
  return time;
}
