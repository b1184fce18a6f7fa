// What ten years of reading cost, in Chromium: npm run bench -- years
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright';
import { build, preview } from 'vite';
import { chromiumArgs, ensureChromium } from '../chromium.mjs';
import { slowdown } from './figures.ts';
import { liveTenYears } from './heavy_reader.ts';
import type { Years } from './years_page.ts';

const port = Number(process.argv[2] ?? 4183);
const starts = 24;
const loads = 8;

/** What the reading screen does again and again, then what the learning page asks for. */
const steps = ['ensureRound', 'recordRead', 'recordTranslation', 'lookup', 'saveWord', 'allRounds', 'allDays'] as const;

const years = JSON.stringify(await liveTenYears(1));

const outDir = resolve(`node_modules/.cache/vuna/bench-years-${port}`);
await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } });
await build({
  configFile: false,
  logLevel: 'error',
  root: 'tools/bench',
  base: '/bench/',
  publicDir: false,
  build: { outDir: join(outDir, 'bench'), target: 'es2023', rollupOptions: { input: 'tools/bench/years.html' } },
});
const server = await preview({
  logLevel: 'error',
  build: { outDir },
  preview: { host: 'localhost', port, strictPort: true },
});
const origin = `http://localhost:${port}`;
const folder = mkdtempSync(join(tmpdir(), 'vuna-years-'));
const launch = (name: string) =>
  // A profile on the disk: what a browser keeps in memory only is read in another way.
  chromium.launchPersistentContext(join(folder, name), { executablePath: ensureChromium(), args: chromiumArgs });
const [heavy, empty] = [await launch('heavy'), await launch('empty')];
try {
  await measureRecords(heavy);
  await measureStart(heavy, empty);
} finally {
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
  const book = await page.evaluate(() => (globalThis as unknown as { years: Years }).years.keep());
  const busy = await slowDown(page);
  const cost = async (name: (typeof steps)[number] | 'nothing') => {
    const before = await busy();
    await page.evaluate((key) => (globalThis as unknown as { years: Years }).years.run(key), name);
    return (await busy()) - before;
  };

  const first = new Map<string, number[]>();
  const later = new Map<string, number[]>();
  const add = (costs: Map<string, number[]>, name: string, time: number) =>
    costs.set(name, [...(costs.get(name) ?? []), time]);
  for (let i = 0; i < loads; i++) {
    await load();
    await page.evaluate((key) => (globalThis as unknown as { years: Years }).years.open(key), book);
    for (const name of ['nothing', ...steps] as const) add(first, name, await cost(name));
    for (let n = 0; n < 10; n++) {
      for (const name of ['nothing', ...steps.slice(0, 5)] as const) add(later, name, await cost(name));
    }
  }
  // What measuring itself costs is taken off.
  const figure = (costs: ReadonlyMap<string, number[]>, name: string) => {
    const times = costs.get(name);
    return (times ? Math.max(quick(times) - quick(costs.get('nothing')!), 0).toFixed(1) : '').padStart(7);
  };
  console.log(`\nmilliseconds of the page's thread, ${slowdown} times slowed`.padEnd(60), ' first  later');
  for (const name of steps) console.log(name.padEnd(58), figure(first, name), figure(later, name));
  await page.close();
}

async function measureStart(...contexts: readonly BrowserContext[]): Promise<void> {
  const pages = await Promise.all(contexts.map(preparePage));
  const costs = pages.map(() => ({
    shown: [] as number[],
    busy: [] as number[],
    learning: [] as number[],
    me: [] as number[],
  }));
  // In turns, each as often first, so that whatever else the machine does meets both alike.
  for (let i = 0; i < starts; i++) {
    for (const index of i % 2 === 0 ? [0, 1] : [1, 0]) {
      const { shown, busy } = await start(pages[index]!);
      costs[index]!.shown.push(shown);
      costs[index]!.busy.push(busy);
      costs[index]!.me.push(await openMe(pages[index]!.page));
      costs[index]!.learning.push(await openLearning(pages[index]!.page));
    }
  }
  console.log(`\nmilliseconds of a start, ${slowdown} times slowed`.padEnd(60), 'ten years  empty');
  const print = (name: string, figures: readonly number[][]) =>
    console.log(name.padEnd(58), ...figures.map((times) => quick(times).toFixed(0).padStart(7)));
  print(
    'until the first screen shows',
    costs.map(({ shown }) => shown),
  );
  print(
    'of the page’s thread, which other programs don’t add to',
    costs.map(({ busy }) => busy),
  );
  print(
    'from the tap on the learning tab until it shows its records',
    costs.map(({ learning }) => learning),
  );
  print(
    'from the tap on the Me tab until it shows all figures',
    costs.map(({ me }) => me),
  );
}

/** Gives the milliseconds that the page's thread has worked since the page was loaded. */
async function slowDown(page: Page): Promise<() => Promise<number>> {
  const cdp = await page.context().newCDPSession(page);
  await cdp.send('Performance.enable', { timeDomain: 'threadTicks' });
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  return async () => {
    const { metrics } = await cdp.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
}

async function preparePage(context: BrowserContext) {
  const page = await context.newPage();
  await page.addInitScript(() => {
    const watch = new MutationObserver(() => {
      if (!document.querySelector('[data-testid="home-shell"]')) return;
      Object.assign(globalThis, { shownAt: performance.now() });
      watch.disconnect();
    });
    watch.observe(document, { childList: true, subtree: true });
  });
  await page.goto(origin);
  await page.getByTestId('privacy-accept').click();
  await page.getByTestId('home-shell').waitFor();
  return { page, busy: await slowDown(page) };
}

async function start({ page, busy }: Awaited<ReturnType<typeof preparePage>>) {
  await page.goto(origin);
  await page.waitForFunction(() => 'shownAt' in globalThis);
  const shownAt = await page.evaluate(() => (globalThis as unknown as { shownAt: number }).shownAt);
  // What the app does once it is there must not meet the other's start.
  await page.waitForTimeout(400);
  return { shown: shownAt, busy: await busy() };
}

function openLearning(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const from = performance.now();
    document.querySelector<HTMLElement>('[data-testid="tab-learning"]')!.click();
    while (!document.querySelector('[role="tabpanel"] :is(p, h3)')) await new Promise(requestAnimationFrame);
    return performance.now() - from;
  });
}

function openMe(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const from = performance.now();
    document.querySelector<HTMLElement>('[data-testid="tab-me"]')!.click();
    const isWaiting = () => document.querySelector('[data-testid="me-page"]')?.textContent.includes('—') ?? true;
    while (isWaiting()) await new Promise(requestAnimationFrame);
    return performance.now() - from;
  });
}

/** The slowest of the quickest quarter: whatever else the machine does only adds to a time. */
function quick(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 2]!;
}
