// How fast the book worker answers in Chromium: npm run bench -- book_worker
import type { Page } from '@playwright/test';
import { strFromU8, unzipSync } from 'fflate';
import { testBook } from '../../src/engine/book/testing/test_book.ts';
import { corpusBook } from '../corpus.ts';
import { measureInBrowser } from './measure_in_browser.ts';

const port = Number(process.argv[2] ?? 4182);
const runs = 5;
const novel = corpusBook('books/war-and-peace.epub');

const rows: [what: string, median: number, worst: number, limit: number][] = [];

function report(what: string, limit: number, times: readonly number[]): void {
  const sorted = times.toSorted((a, b) => a - b);
  rows.push([what, sorted[sorted.length >> 1]!, sorted.at(-1)!, limit]);
}

await measureInBrowser(port, async (browser, origin) => {
  const page = await browser.newPage();
  const books: Record<string, Uint8Array> = { 'novel.epub': novel, 'chapter.epub': oneLongChapter(2 << 20) };
  await page.route('**/*.epub', (route) => {
    return route.fulfill({ body: Buffer.from(books[new URL(route.request().url()).pathname.slice(1)]!) });
  });
  await page.goto(`${origin}/e2e/pages/books.html`);
  const results = [];
  for (let i = 0; i < runs; i++) results.push(await measureNovel(page));
  report(
    'War and Peace: its description, from a waiting thread',
    100,
    results.map(({ opened }) => opened),
  );
  report(
    'first chapter right after',
    50,
    results.map(({ first }) => first),
  );
  report(
    'any chapter',
    20,
    results.flatMap(({ sections }) => sections),
  );
  report(
    'the slowest chapter of each run',
    50,
    results.map(({ sections }) => Math.max(...sections)),
  );
  report(
    'search: first hits for a name of the first chapter',
    100,
    results.map(({ firstHits }) => firstHits),
  );
  report(
    'search of the whole book',
    1000,
    results.map(({ searched }) => searched),
  );
  report(
    'a chapter asked for during a search',
    50,
    results.flatMap(({ during }) => during),
  );
  const long = [];
  for (let i = 0; i < runs; i++) long.push(await measureLongChapter(page));
  report(
    'a chapter of 2 MB',
    1000,
    long.map(({ took }) => took),
  );
  report(
    "the page's thread held up by it",
    100,
    long.map(({ held }) => held),
  );

  console.log(`${'ms'.padEnd(60)}median  worst  limit`);
  for (const [what, ...times] of rows)
    console.log(what.padEnd(58), ...times.map((time) => time.toFixed(1).padStart(6)));
});

function measureNovel(page: Page) {
  return page.evaluate(async () => {
    const timed = async (work: Promise<unknown>) => {
      const start = performance.now();
      await work;
      return performance.now() - start;
    };
    const bytes = new Uint8Array(await (await fetch('/novel.epub')).arrayBuffer());
    window.BookWorker.prepare();
    await new Promise((resolve) => setTimeout(resolve, 1000));

    const start = performance.now();
    const worker = await window.BookWorker.spawn(bytes);
    const { spine } = await worker.ready;
    const opened = performance.now() - start;
    const first = await timed(worker.section(5));

    const firstHits = await timed(worker.search('Anna Pávlovna', 1).next());
    const searched = await timed(
      (async () => {
        for await (const _ of worker.search('no such words', 2));
      })(),
    );

    const during: number[] = [];
    for await (const event of worker.search('no such words', 3)) {
      if (event.kind === 'progress' && event.done % 40 === 0) during.push(await timed(worker.section(event.done)));
    }
    const sections: number[] = [];
    for (const { index } of spine) sections.push(await timed(worker.section(index)));
    worker.dispose();
    return { opened, first, firstHits, searched, during, sections };
  });
}

function measureLongChapter(page: Page) {
  return page.evaluate(async () => {
    const bytes = new Uint8Array(await (await fetch('/chapter.epub')).arrayBuffer());
    window.BookWorker.prepare();
    await new Promise((resolve) => setTimeout(resolve, 1000));
    const worker = await window.BookWorker.spawn(bytes);
    await worker.ready;

    // The longest silence between two turns of the page's own loop.
    let held = 0;
    let last = performance.now();
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      held = Math.max(held, performance.now() - last);
      last = performance.now();
      port2.postMessage(undefined);
    };
    port2.postMessage(undefined);
    const start = performance.now();
    await worker.section(0);
    const took = performance.now() - start;
    await new Promise((resolve) => setTimeout(resolve, 50));
    port1.close();
    worker.dispose();
    return { took, held };
  });
}

/** A book of one chapter, out of the novel's own. */
function oneLongChapter(size: number): Uint8Array {
  const files = unzipSync(novel);
  const chapters = Object.keys(files).filter((name) => /chapter.*\.xhtml$/.test(name));
  let body = '';
  for (const name of chapters) {
    if (body.length < size) body += /<body[^>]*>([^]*)<\/body>/.exec(strFromU8(files[name]!))![1]!;
  }
  return testBook([body]);
}
