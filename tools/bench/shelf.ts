/*
 * Builds shelves of different sizes and compares what they cost: first memory with covers, then
 * opening, scrolling, selecting and page turns on shelves without covers. Each shelf gets a
 * browser context of its own, so their books don't mix. The order matters: a memory run closes its
 * context before the next one begins, and the small and the full shelf, which stay open to the
 * end, come only after both. The full shelf is scrolled through before the marking, which takes
 * its tiles from the end of the document.
 */
import type { Page } from '@playwright/test';
import { startApp } from '../../e2e/testing/app.ts';
import { fillShelf } from '../../e2e/testing/shelf.ts';
import { report } from './figures.ts';
import { measureInBrowser, pageMemory, pageMetric } from './measure_in_browser.ts';

/** Measures a full shelf beside a small one. Times are the work of the page's thread: other programs don't count. */

await measureInBrowser(
  Number(process.argv[2] ?? 4193),
  async (browser, origin) => {
    const open = async (count: number, covers: boolean) => {
      const phone = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 3, hasTouch: true };
      const context = await browser.newContext({ ...phone, baseURL: origin, serviceWorkers: 'block' });
      const filling = await context.newPage();
      await startApp(filling);
      // The books stay in the context's storage, so the page opened below finds them after this
      // one is closed.
      await fillShelf(filling, count, { covers });
      // In a process of its own: drawing the covers took memory too.
      await filling.close();
      const page = await context.newPage();
      await page.goto('/');
      await page.getByTestId('shelf-tile-imp_1').waitFor();
      return page;
    };
    const memory = async (count: number) => {
      const page = await open(count, true);
      // Brings the whole shelf into view once, so that the figure isn't only that of the first
      // screen.
      await scrollThrough(page);
      const megabytes = await pageMemory(browser);
      await page.context().close();
      return megabytes;
    };
    const [few, many] = [await memory(30), await memory(300)];
    report('memory with 300 covers beyond that with 30', many - few, 100, 'MB');

    const [small, full] = [await open(10, false), await open(1000, false)];
    compare('opening with 10 and 1,000 books', await opening(small), await opening(full), 2);
    report('a quick scroll through 1,000 books waits for tiles', await scrollThrough(full), 0, 'frames');
    compare('a book selected and pinned, of 20 and of 200', await marking(full, 20), await marking(full, 200), 2);
    compare('a page turn over 10 and 1,000 books', await turning(small), await turning(full), 1.1);
  },
  { configFile: 'vite.config.ts' },
);
process.exit(0);

function compare(name: string, small: number, large: number, bar: number): void {
  // The bar is for the ratio, not the times: 40 and 60 ms give 1.5.
  report(`${name}: ${small.toFixed(1)} and ${large.toFixed(1)} ms`, large / small, bar, '×');
}

/**
 * Gives milliseconds: the metric counts in seconds. Idle waits inside the step add next to
 * nothing, since only the thread's own time counts.
 */
async function work(page: Page, step: () => Promise<unknown>): Promise<number> {
  const cdp = await page.context().newCDPSession(page);
  await cdp.send('Performance.enable');
  const time = () => pageMetric(cdp, 'ThreadTime');
  const before = await time();
  await step();
  return ((await time()) - before) * 1000;
}

/**
 * The init script stays with the page and runs again at each reload, before the app's code. The
 * mark's startTime counts from the start of that load, so no time has to be taken before the
 * reload.
 */
async function opening(page: Page): Promise<number> {
  await page.addInitScript(() => {
    const watch = new MutationObserver(() => {
      if (!document.querySelector('[data-testid=shelf-tile-imp_1]')) return;
      watch.disconnect();
      requestAnimationFrame(() => performance.mark('shelf'));
    });
    // Watches the document itself, as there is no body yet when an init script runs.
    watch.observe(document, { childList: true, subtree: true });
  });
  const times: number[] = [];
  for (let i = 0; i < 7; i++) {
    await page.reload();
    const shown = await page.waitForFunction(() => performance.getEntriesByName('shelf')[0]?.startTime);
    times.push((await shown.jsonValue())!);
  }
  // By the clock, as the start also waits for the device; the quickest one was disturbed least.
  return Math.min(...times);
}

/** 100 pixels a frame. Gives the number of frames at which the page ended before its books did. */
function scrollThrough(page: Page): Promise<number> {
  return page.getByTestId('shelf').evaluate(async (shelf) => {
    const scroller = shelf.firstElementChild!;
    for (let waited = 0; ;) {
      scroller.scrollTop += 100;
      await new Promise(requestAnimationFrame);
      // The pixel of tolerance is for fractional positions: with a height of 5000 and a view of
      // 800, 4198 scrolls on and 4199.5 is the end. There, either shelf-count is present and the
      // scroll is over, or the frame counts as waited and the next round tries again.
      if (scroller.scrollTop + scroller.clientHeight < scroller.scrollHeight - 1) continue;
      if (shelf.querySelector('[data-testid=shelf-count]')) return waited;
      waited++;
    }
  });
}

/**
 * At least count tiles must be in the document: slice would quietly give fewer, while the time is
 * still divided by count.
 */
async function marking(page: Page, count: number): Promise<number> {
  await page.getByTestId('shelf-select').tap();
  const time = await work(page, async () => {
    await page.evaluate(async (books) => {
      for (const tile of [...document.querySelectorAll<HTMLElement>('[data-testid^=shelf-tile-]')].slice(-books)) {
        tile.click();
        // A frame after each click makes the page draw every selection by itself instead of all at
        // once.
        await new Promise(requestAnimationFrame);
      }
    }, count);
    await page.getByTestId('shelf-action-pin').tap();
    await page.getByTestId('shelf-select').waitFor({ timeout: 120_000 });
  });
  return time / count;
}

async function turning(page: Page): Promise<number> {
  await page.reload();
  await page.locator('[data-testid^=shelf-tile-]').first().tap();
  await page.locator('[data-phase=reading]').waitFor();
  const turn = async (times: number) => {
    for (let i = 0; i < times; i++) {
      await page.keyboard.press(i % 2 === 0 ? 'ArrowRight' : 'ArrowLeft');
      await page.waitForTimeout(700);
    }
  };
  // Six turns go unmeasured first. Right and left alternate, so an even number ends on the page
  // where it began.
  await turn(6);
  return (await work(page, () => turn(12))) / 12;
}
