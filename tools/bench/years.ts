// What ten years of reading cost, in Chromium: npm run bench -- years
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { type BrowserContext, chromium, type Page } from '@playwright/test';
import { build, preview } from 'vite';
import { chromiumArgs, ensureChromium } from '../chromium.mjs';
import { report, reportLoad, slowdown } from './figures.ts';
import { liveTenYears } from './heavy_reader.ts';
import { pageMetric } from './measure_in_browser.ts';
import { Times } from './times.ts';
import type { Years } from './years_page.ts';

/**
 * The port also names the build folder, so runs on different ports don't overwrite each other's
 * files.
 */
const port = Number(process.argv[2] ?? 4183);
/**
 * Twelve rounds give twelve times for each screen figure, of which Times.quick picks index 12 >> 2
 * = 3, the fourth quickest.
 */
const starts = 12;
const loads = 8;
const scrolledFrames = 120;
const word = '[data-testid^="vocab-entry-"]';

/** What the reading screen does again and again; each must fit into a frame. */
const recordings = ['ensureRound', 'recordRead', 'recordTranslation', 'lookup', 'saveWord'] as const;
/** What the pages of figures ask for. */
const listings = ['allRounds', 'allDays'] as const;

const bars = { frame: 16, answer: 100, listing: 250, figures: 500, allWords: 1500 };

/**
 * Made once, before any browser starts, so the building of the data falls into no measurement.
 */
const years = JSON.stringify(await liveTenYears(1));

const outDir = resolve(`node_modules/.cache/vuna/bench-years-${port}`);
// Has to go first: emptyOutDir would wipe the bench folder that the second build puts inside
// outDir.
await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } });
await build({
  configFile: false,
  logLevel: 'error',
  root: 'tools/bench',
  base: '/bench/',
  publicDir: false,
  build: { outDir: join(outDir, 'bench'), target: 'es2023', rollupOptions: { input: 'tools/bench/years.html' } },
});
/**
 * strictPort turns a taken port into an error. Otherwise the server would move to another one, and
 * origin below would be wrong.
 */
const server = await preview({
  logLevel: 'error',
  build: { outDir },
  preview: { host: 'localhost', port, strictPort: true },
});
const origin = `http://localhost:${port}`;
const folder = mkdtempSync(join(tmpdir(), 'vuna-years-'));
const launch = (name: string) =>
  // A profile on the disk: what a browser keeps in memory only is read in another way.
  chromium.launchPersistentContext(join(folder, name), {
    executablePath: ensureChromium(),
    args: chromiumArgs,
    viewport: { width: 390, height: 844 },
  });
const [heavy, empty] = [await launch('heavy'), await launch('empty')];
try {
  console.log(`Ten years of reading, ${slowdown} times slowed`);
  // Must come before the screens: it leaves the ten years in the heavy profile, where the app then
  // finds them. Browser storage goes by origin, so the bench page and the app have to share this
  // one server.
  await measureRecords(heavy);
  await measureScreens(heavy, empty);
  reportLoad();
} finally {
  // The browsers close before the folder with their profiles is removed.
  await heavy.close();
  await empty.close();
  await server.close();
  rmSync(folder, { recursive: true, force: true });
}
process.exit(0);

async function measureRecords(context: BrowserContext): Promise<void> {
  const page = await context.newPage();
  await page.route('**/years.json', (route) => route.fulfill({ body: years, contentType: 'application/json' }));
  const load = async () => {
    await page.goto(`${origin}/bench/years.html`);
    await page.waitForFunction(() => 'years' in globalThis);
  };
  await load();
  // The years are kept once, and the book that comes back is opened again after each load. This
  // runs before slowDown, so the filling isn't throttled.
  const book = await page.evaluate(() => (globalThis as unknown as { years: Years }).years.keep());
  const busy = await slowDown(page);
  const times = new Times();
  // The difference also holds the cost of the evaluate call itself, which is why 'nothing' is run
  // and measured in the same way.
  const run = async (name: Parameters<Years['run']>[0]) => {
    const before = await busy();
    await page.evaluate((key) => (globalThis as unknown as { years: Years }).years.run(key), name);
    times.add(name, (await busy()) - before);
  };
  // Each load starts with a fresh page. A listing runs once in it, which makes 8 times in all; a
  // recording runs ten times, which makes 80, and quick picks index 20 of those.
  for (let i = 0; i < loads; i++) {
    await load();
    await page.evaluate((key) => (globalThis as unknown as { years: Years }).years.open(key), book);
    for (const name of listings) await run(name);
    for (let n = 0; n < 10; n++) {
      for (const name of ['nothing', ...recordings] as const) await run(name);
    }
  }
  // What measuring itself costs is taken off.
  const work = (name: string) => Math.max(times.quick(name) - times.quick('nothing'), 0);
  // With 5.2 ms for a recording and 1.1 for 'nothing', 4.1 is reported. A difference below zero is
  // only noise and becomes 0.
  for (const name of recordings) report(`${name}: work of the page's thread`, work(name), bars.frame);
  for (const name of listings) report(`${name}: work of the page's thread`, work(name), bars.listing);
  await page.close();
}

async function measureScreens(full: BrowserContext, bare: BrowserContext): Promise<void> {
  const [app, reference] = [await preparePage(full), await preparePage(bare)];
  const [clock, work] = [new Times(), new Times()];
  // Files two figures under one name: the time that the step returns goes to clock, the thread's
  // work to work. The pause comes after both readings, so it counts in neither.
  const measure = async (name: string, step: (page: Page) => Promise<number>) => {
    const before = await app.busy();
    clock.add(name, await step(app.page));
    work.add(name, (await app.busy()) - before);
    await settle(app.page);
  };
  // In turns, so that whatever else the machine does meets both alike. Each tab is the first that its start opens.
  for (let i = 0; i < starts; i++) {
    clock.add('empty', await start(reference.page));
    clock.add('start', await start(app.page));
    await measure('me', openMe);
    await start(app.page);
    await measure('learning', openLearning);
    // Goes on from the learning page that the step before left open. The tap sets the mark from
    // which waitUntil counts, so 'words' includes the time of 'first words'.
    await measure('words', async (page) => {
      clock.add('first words', await tapUntil(page, '[role="tab"]:last-child', word));
      return waitUntil(page, '[role="tabpanel"] [aria-busy="false"]');
    });
    // Both choices need the complete list, so they follow the wait for all words.
    clock.add('order', await choose(app.page, 'vocab-sort-filter', 'vocab-sort-frequency'));
    clock.add('language', await choose(app.page, 'vocab-lang-filter', 'vocab-lang-en'));
    const before = await app.busy();
    await scrollWords(app.page);
    work.add('scroll', ((await app.busy()) - before) / scrolledFrames);
  }
  const [years, none] = [clock.quick('start'), clock.quick('empty')];
  report(`start with ten years and with nothing: ${years.toFixed(0)} and ${none.toFixed(0)} ms`, years / none, 2, '×');
  // Only for names that went through measure: 'first words', 'order' and 'language' have no entry
  // in work, and quick would fail on them.
  const print = (what: string, name: string, bar: number) =>
    report(`${what} (the thread works ${work.quick(name).toFixed(0)} ms)`, clock.quick(name), bar);
  print('tap on the Me tab to all its figures, with 300 books', 'me', bars.figures);
  print('tap on the learning tab to its first numbers', 'learning', bars.figures);
  report('tap on the lookups to their first rows', clock.quick('first words'), bars.figures);
  print('the same until all 20,000 words are there', 'words', bars.allWords);
  report('another order of them', clock.quick('order'), bars.answer);
  report('those of one language', clock.quick('language'), bars.answer);
  report("a frame of a quick scroll through them: work of the page's thread", work.quick('scroll'), bars.frame);
}

/** Gives the milliseconds that the page's thread has worked since the page was loaded. */
async function slowDown(page: Page): Promise<() => Promise<number>> {
  // With threadTicks the durations are the thread's own running time, not the clock's. Callers use
  // differences only, and none of them spans a page load.
  const cdp = await page.context().newCDPSession(page);
  await cdp.send('Performance.enable', { timeDomain: 'threadTicks' });
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  return async () => (await pageMetric(cdp, 'TaskDuration')) * 1000;
}

async function preparePage(context: BrowserContext) {
  const page = await context.newPage();
  // Registered before the first goto, the script runs in every later document too, so each start
  // gets a shownAt of its own.
  await page.addInitScript(() => {
    const watch = new MutationObserver(() => {
      if (!document.querySelector('[data-testid="home-shell"]')) return;
      Object.assign(globalThis, { shownAt: performance.now() });
      watch.disconnect();
    });
    watch.observe(document, { childList: true, subtree: true });
  });
  await page.goto(origin);
  // Needed only once: the context keeps the answer, and start counts on getting to the home shell
  // without a click.
  await page.getByTestId('privacy-accept').click();
  await page.getByTestId('home-shell').waitFor();
  return { page, busy: await slowDown(page) };
}

/**
 * shownAt counts from the start of the navigation and is fixed when the shell appears, so neither
 * the polling nor the pause adds to it.
 */
async function start(page: Page): Promise<number> {
  await page.goto(origin);
  await page.waitForFunction(() => 'shownAt' in globalThis);
  await settle(page);
  return page.evaluate(() => (globalThis as unknown as { shownAt: number }).shownAt);
}

/** What the app does after one step must not meet the next. */
function settle(page: Page): Promise<void> {
  return page.waitForTimeout(500);
}

function openMe(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const from = performance.now();
    document.querySelector<HTMLElement>('[data-testid="tab-me"]')!.click();
    // A dash stands where a figure is still to come. A page that isn't there yet gives undefined,
    // which also counts as waiting.
    const isWaiting = () => document.querySelector('[data-testid="me-page"]')?.textContent.includes('—') ?? true;
    while (isWaiting()) await new Promise(requestAnimationFrame);
    return performance.now() - from;
  });
}

function openLearning(page: Page): Promise<number> {
  return tapUntil(page, '[data-testid="tab-learning"]', '[data-testid="learning-chart-card"]');
}

/**
 * Opening the filter isn't timed; the clock starts at the tap on the option. Rows marked as
 * earlier don't end the wait, so it relies on the app putting in new elements rather than reusing
 * the old ones.
 */
async function choose(page: Page, filter: string, option: string): Promise<number> {
  await page.getByTestId(filter).click();
  await settle(page);
  // The rows of another order or language are new ones.
  await page.locator(word).evaluateAll((rows) => rows.forEach((row) => row.setAttribute('data-earlier', '')));
  const time = await tapUntil(page, `[data-testid="${option}"]`, `${word}:not([data-earlier])`);
  await settle(page);
  return time;
}

function tapUntil(page: Page, target: string, shown: string): Promise<number> {
  return page.evaluate(
    async (selectors) => {
      // The mark stays in the page for waitUntil, which measures from the latest one of this name.
      const from = performance.mark('tap').startTime;
      document.querySelector<HTMLElement>(selectors.target)!.click();
      // Looks only after a frame, so even an element that was there before the tap costs one
      // frame.
      do await new Promise(requestAnimationFrame);
      while (!document.querySelector(selectors.shown));
      return performance.now() - from;
    },
    { target, shown },
  );
}

/** Counts from the last tap. */
function waitUntil(page: Page, shown: string): Promise<number> {
  // Needs a tapUntil earlier in the same document, as measure throws without the mark.
  return page.evaluate(async (selector) => {
    while (!document.querySelector(selector)) await new Promise(requestAnimationFrame);
    return performance.measure('wait', 'tap').duration;
  }, shown);
}

/** 50 pixels a frame. */
function scrollWords(page: Page): Promise<void> {
  const firstRow = page.locator(word).first();
  return firstRow.evaluate(async (row, frames) => {
    let scroller: Element = row;
    // Climbs from the row to the nearest ancestor that both overflows and scrolls. An element with
    // overflow auto whose content fits would not move.
    while (scroller.scrollHeight <= scroller.clientHeight || getComputedStyle(scroller).overflowY !== 'auto') {
      scroller = scroller.parentElement!;
    }
    // 120 frames of 50 pixels make 6000, if the list is that long; at its end scrollTop stays put.
    for (let i = 0; i < frames; i++) {
      scroller.scrollTop += 50;
      await new Promise(requestAnimationFrame);
    }
  }, scrolledFrames);
}
