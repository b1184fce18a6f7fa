import type { Page } from '@playwright/test';
import { startApp } from '../../e2e/testing/app.ts';
import { importAndRead, leaveBook, novel, openFromShelf } from '../../e2e/testing/reading_screen.ts';
import { median, report } from './figures.ts';
import { measureInBrowser } from './measure_in_browser.ts';

/** Measures how long after a book's first page its dictionary is open, in the installed app. */

declare global {
  interface Window {
    dictionaryOpening: Promise<number>;
  }
}

const rounds = 5;
/** What a reader takes to find the book on the shelf. */
const glance = 1500;

await measureInBrowser(
  Number(process.argv[2] ?? 4196),
  async (browser, origin) => {
    const first: number[] = [];
    const later: number[] = [];
    for (let i = 0; i < rounds; i++) {
      const page = await browser.newPage({ baseURL: origin, viewport: { width: 390, height: 844 } });
      await page.addInitScript(watchOpening);
      await startApp(page);
      await page.waitForFunction(() => navigator.serviceWorker.controller !== null);
      await page.waitForTimeout(glance);
      await importAndRead(page, { name: 'Story.txt', content: novel(3) });
      first.push(await opening(page));
      await page.keyboard.press('ArrowRight');
      await leaveBook(page);
      await page.reload();
      await page.waitForTimeout(glance);
      await openFromShelf(page, 'Story');
      later.push(await opening(page));
      await page.close();
    }
    report('the dictionary opens, for the first book ever', median(first), 250);
    report('the same at later starts', median(later), 250);
  },
  { configFile: 'vite.config.ts' },
);
process.exit(0);

function opening(page: Page): Promise<number> {
  return page.evaluate(() => window.dictionaryOpening);
}

function watchOpening(): void {
  let firstPage: number | undefined;
  new MutationObserver(() => {
    if (document.querySelector('[data-phase=reading]')) firstPage ??= performance.now();
  }).observe(document, { subtree: true, attributeFilter: ['data-phase'] });
  window.dictionaryOpening = new Promise((resolve) => {
    window.Worker = class extends Worker {
      constructor(...given: ConstructorParameters<typeof Worker>) {
        super(...given);
        this.addEventListener('message', ({ data }) => {
          if (data.value === 'open') resolve(firstPage === undefined ? 0 : performance.now() - firstPage);
        });
      }
    };
  });
}
