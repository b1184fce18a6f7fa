import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from '@playwright/test';
import type { Plugin } from 'vite';
import { startCatalog } from '../../e2e/catalog/catalog.ts';
import { numberedPage } from '../../service/calls/paging.ts';
import { LocalService } from '../../service/local_service.ts';
import { answerOverHttp } from '../../service/node_http.ts';
import { succeeded } from '../../service/replies.ts';
import { sum } from '../../src/common/sum.ts';
import { median, report } from './figures.ts';
import { measureInBrowser, pageMemory } from './measure_in_browser.ts';

/** Throws the catalogue's list of 1,000 search hits to its end and back. Times are by the clock. */

/** Of each page of hits and each cover. */
const replyTime = 50;

const hits = Array.from({ length: 1000 }, (_, id) => ({
  id,
  title: `Tale ${id}${', in which the hero sets out again'.repeat(id % 2)}`,
  author: 'A. Writer',
  cefr: 'B1',
  word_count: 5000,
  reader_count: id,
  cover_url: `/api/covers/${id}`,
}));
const service = new LocalService();
service.on('GET', '/api/app/v1/search', ({ url }) =>
  sleep(replyTime, succeeded({ books: numberedPage(hits, url.searchParams) })),
);

/** Stands before the local service, which answers all else. */
const hitsAndCovers: Plugin = {
  name: 'hits-and-covers',
  enforce: 'pre',
  configurePreviewServer: ({ middlewares }) =>
    void middlewares.use((incoming, outgoing, next) => {
      if (/^\/api\/(covers\/|app\/v1\/search\?)/.test(incoming.url!))
        answerOverHttp(service, incoming, outgoing).catch(next);
      else next();
    }),
};

process.env['VITE_EDITION'] = 'catalog';
await measureInBrowser(
  Number(process.argv[2] ?? 4197),
  async (browser, origin) => {
    const phone = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 3, hasTouch: true };
    const page = await browser.newPage({ ...phone, baseURL: origin, serviceWorkers: 'block' });
    await startCatalog(page);
    const cover = await drawCover(page);
    service.on('GET', '/api/covers/:id', () =>
      sleep(replyTime, new Response(cover, { headers: { 'content-type': 'image/jpeg' } })),
    );
    await page.getByTestId('search-bar').tap();
    await page.getByTestId('search-input').fill('tale');
    await page.keyboard.press('Enter');
    await page.getByTestId('search-tab-books').tap();
    await page.getByTestId('search-result-book-0').locator('canvas').waitFor();

    // Garbage comes and goes by 100 MB, so what is kept shows only once that is collected.
    const memoryKept = async () => {
      await page.requestGC();
      await sleep(1000);
      return pageMemory(browser);
    };
    // By then the app keeps as many decoded covers as it ever will.
    await throwTo(page, 200);
    const early = await memoryKept();
    const down = await throwTo(page, 999);
    const [atEnd, late] = [await pageMemory(browser), await memoryKept()];
    const up = await throwTo(page, 0);
    const [atStart, last] = [await pageMemory(browser), await memoryKept()];

    for (const [way, { frames, gaps, bare }] of Object.entries({ down, up })) {
      const coming = way === 'down' ? replyTime : 0;
      report(`${way}: part of the view has no row, of ${frames} frames`, gaps, 0, 'frames');
      report(`${way}: a row in sight lacks its cover, on average`, sum(bare) / bare.length, coming + 50);
      report(`${way}: the same, the longest`, Math.max(...bare), coming + 400);
    }
    report(
      `the list's end shows until the next page, which takes ${replyTime} ms: median`,
      median(down.waits),
      replyTime + 50,
    );
    report(`memory kept at hit 1,000 beyond the ${early} MB at hit 200`, late - early, 30, 'MB');
    report('the same, back at the first hit', last - early, 30, 'MB');
    report('the same with its garbage, at the worse of the two', Math.max(atEnd, atStart) - early, 150, 'MB');
  },
  { configFile: 'vite.config.ts' },
  { configFile: 'vite.config.ts', plugins: [hitsAndCovers] },
);
process.exit(0);

/** With grain, so that it weighs what a printed cover does. */
async function drawCover(page: Page): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(600, 900);
    const pen = canvas.getContext('2d')!;
    for (let i = 0; i < 6000; i++) {
      pen.fillStyle = `hsl(${i / 20} 45% ${30 + ((i * i) % 37)}%)`;
      pen.fillRect((i % 67) * 9, Math.floor(i / 67) * 10, 9, 10);
    }
    return [...new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 })).arrayBuffer())];
  });
  return new Uint8Array(bytes);
}

/**
 * A throw each second, from 100 pixels a frame down to rest, until that hit is reached. The list moves by the clock,
 * as it does under a finger: it doesn't wait for a page that is busy.
 */
function throwTo(page: Page, target: number) {
  const list = page.getByTestId('nav-search').locator('header + div');
  return list.evaluate(async (scroller, goal) => {
    const view = scroller.getBoundingClientRect();
    const rowsInSight = () =>
      [...scroller.querySelectorAll<HTMLElement>('[data-testid^=search-result-book-]')]
        .map((row) => ({ row, id: Number(/\d+/.exec(row.dataset['testid']!)), box: row.getBoundingClientRect() }))
        .filter(({ box }) => box.bottom > view.top && box.top < view.bottom);
    const direction = Math.sign(goal - rowsInSight()[0]!.id);
    const bare = new Map<number, number>();
    const waits = new Map<number, number>();
    let [frames, gaps] = [0, 0];

    let time = await new Promise(requestAnimationFrame);
    for (let rows = rowsInSight(); !rows.some(({ id }) => (id - goal) * direction >= 0); frames++) {
      const passed = (await new Promise(requestAnimationFrame)) - time;
      time += passed;
      for (const { row, id } of rows) bare.set(id, (bare.get(id) ?? 0) + (row.querySelector('canvas') ? 0 : passed));
      scroller.scrollTop += direction * passed * 6 * (1 - (time % 1000) / 1000);
      rows = rowsInSight();
      // Where the next page will stand; it is no gap, and has a figure of its own.
      const end = scroller.querySelector('[data-testid=search-further]')?.getBoundingClientRect().top ?? Infinity;
      const lastRow = rows.at(-1)?.id ?? -1;
      if (end < view.bottom) waits.set(lastRow, (waits.get(lastRow) ?? 0) + passed);
      const filled = rows.reduce((reach, { box }) => (box.top <= reach + 1 ? box.bottom : reach), view.top);
      if (filled + 1 < Math.min(end, view.bottom) && lastRow !== 999) gaps++;
    }
    return { frames, gaps, bare: [...bare.values()], waits: [...waits.values()] };
  }, target);
}
