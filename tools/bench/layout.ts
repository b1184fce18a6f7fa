/*
 * Builds the bench page, opens it at the size of a phone and calls its functions by name, printing
 * each figure beside its bar. The page must load its book before anything else is asked of it.
 * First come whole-book layouts as ratios to the browser's own, then single steps, the waits a
 * reader would notice, and last the growth of memory. A missed bar is only printed; it changes
 * neither the exit code nor the figures after it.
 */
import type { Page } from '@playwright/test';
import type { InlineConfig } from 'vite';
import { corpus, corpusBook } from '../corpus.ts';
import { medianOf, report, reportRatio, slowdown } from './figures.ts';
import { measureInBrowser, pageMetric } from './measure_in_browser.ts';
import type { Bench } from './page.ts';

/** Measures the engine's layout in a browser, beside the browser's own work in the same run. */

const port = Number(process.argv[2] ?? 4190);
const rounds = 9;

const pages: InlineConfig = {
  configFile: false,
  root: 'tools/bench',
  base: './',
  publicDir: false,
  worker: { format: 'es' },
  build: { target: 'es2023' },
};

if (!corpus) {
  console.error('The books to measure with are missing.');
  process.exit(1);
}
await measureInBrowser(
  port,
  async (browser, origin) => {
    // The same size and scale as the view and the paint in page.ts.
    const page = await browser.newPage({ viewport: { width: 390, height: 844 }, deviceScaleFactor: 2 });
    page.on('pageerror', (error) => console.error(error));
    const body = Buffer.from(corpusBook('books/war-and-peace.epub'));
    await page.route('**/book.epub', (route) => route.fulfill({ body }));
    await page.goto(origin);
    await measure(page);
  },
  pages,
);
process.exit(0);

async function measure(page: Page): Promise<void> {
  // The name goes into the page as source text, so only functions without arguments can be called,
  // and their answers must survive being copied out of the page.
  const run = <K extends keyof Bench>(name: K): Promise<Awaited<ReturnType<Bench[K]>>> =>
    page.evaluate(`bench.${name}()`);
  await run('load');

  const cdp = await page.context().newCDPSession(page);
  await cdp.send('Performance.enable');
  /** Milliseconds that the page's thread really worked: other programs on the machine don't count. */
  const work = async (name: keyof Bench) => {
    const before = await pageMetric(cdp, 'ThreadTime');
    await run(name);
    return ((await pageMetric(cdp, 'ThreadTime')) - before) * 1000;
  };

  // Gives the number of pages for the heading, and lets the first, cold run pass unmeasured.
  const pages = await run('countPages');
  const counted: number[] = [];
  const shown: number[] = [];
  const oneByOne: number[] = [];
  const atOnce: number[] = [];
  // The four kinds of work take turns, so that a slow spell of the machine falls on all of them
  // and not on one side of a ratio.
  for (let i = 0; i < rounds; i++) {
    counted.push(await work('countPages'));
    shown.push(await work('showPages'));
    oneByOne.push(await work('browserOneByOne'));
    atOnce.push(await work('browserAtOnce'));
  }
  reportRatio(`whole book counted, ${pages} pages, against the browser block by block`, counted, oneByOne, 0.7);
  reportRatio('the same against the browser in one go', counted, atOnce, 1);
  reportRatio('whole book laid out to show, against the browser block by block', shown, oneByOne, 0.9);

  const steps = await run('steps');
  // Starts at 1 because the run above was the first round. Steps are matched by their place, so
  // each run must give the same steps in the same order.
  for (let i = 1; i < rounds; i++) {
    // A step that was slow only once met a rubbish collection or another program.
    (await run('steps')).forEach((step, at) => (steps[at]!.time = Math.min(steps[at]!.time, step.time)));
  }
  const longest = steps.reduce((worst, step) => (step.time > worst.time ? step : worst));
  report(`longest of ${steps.length} layout steps, a block of ${longest.length} characters`, longest.time, 6);

  await run('firstPage');
  report('first page of a 3 MB book, the engine alone', await medianOf(() => run('firstPage')), 150);
  // Holds for the next two reports, until the rate is set back to 1.
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  report(`the same, ${slowdown} times slowed`, await medianOf(() => run('firstPage')), 300);
  const newSize = await medianOf(() => run('newFontSize'));
  report(`new font size to the present page, ${slowdown} times slowed`, newSize, 50);
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  report('the same at 95 % of a chapter of 1 MB, not slowed', await medianOf(() => run('farFontSize')), 300);

  const read = async (books: number): Promise<number> => {
    for (let i = 0; i < books; i++) await run('readABit');
    await cdp.send('HeapProfiler.collectGarbage');
    return (await pageMetric(cdp, 'JSHeapUsedSize')) + (await run('memory'));
  };
  // Five books fill whatever is kept once and for all, so that only growth per book remains in the
  // difference.
  const warm = await read(5);
  report('growth of memory after 20 more books opened and closed', ((await read(20)) - warm) / 2 ** 20, 1, 'MB');

  const before = await run('memory');
  for (let i = 0; i < 20; i++) await run('countPages');
  report('growth of the text library after 20 more whole books', ((await run('memory')) - before) / 2 ** 20, 0, 'MB');
}
