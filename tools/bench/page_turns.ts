// What a page's thread does for page turns in Chromium, as slow as a phone: npm run bench -- page_turns
import type { CDPSession, Page } from '@playwright/test';
import { Finger } from '../../e2e/testing/touch.ts';
import { corpusBook } from '../corpus.ts';
import { report, slowdown } from './figures.ts';
import { measureInBrowser } from './measure_in_browser.ts';

const port = Number(process.argv[2] ?? 4183);

await measureInBrowser(port, async (browser, origin) => {
  const options = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 3, hasTouch: true };
  const page = await browser.newPage(options);
  const body = Buffer.from(corpusBook('books/war-and-peace.epub'));
  // Set before the page is opened, so that its first request for the book is already answered from
  // here.
  await page.route('**/book.epub', (route) => route.fulfill({ body }));
  await page.goto(`${origin}/e2e/pages/reader.html`);
  // Wrapped before the reader is ready, to catch bitmaps made early on.
  const bitmaps = await watchBitmaps(page);
  await page.locator('[data-testid=reader][data-ready=true]').waitFor();
  await page.evaluate(() => window.reader.engine.goToSection(20));
  await page.waitForTimeout(3000);

  const memory = [];
  // Each entry follows another 100 turns, so the last minus the first is the growth over 400
  // turns. What the first 100 fill for good doesn't count.
  for (let i = 0; i < 5; i++) memory.push(await memoryAfterTurns(page, 100));
  report('growth of the text library from 100 to 500 turns', memory.at(-1)! - memory[0]!, 0, 'MB');

  const session = await page.context().newCDPSession(page);
  // Never set back: the taps and the curl below are both measured slowed.
  await session.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  const frames = [];
  for (let i = 0; i < 5; i++) frames.push(await framesToAnswer(page));
  report('from a tap to the first change', Math.max(...frames), 2, 'frames');

  const times = (await scriptTimes(page, await browser.newBrowserCDPSession())).toSorted((a, b) => a - b);
  // Picks from the sorted times without interpolating: of 101 times, 0.95 gives entry 95.
  const at = (share: number) => times[Math.floor(share * (times.length - 1))]!;
  report(`script time in a frame of a curl, ${slowdown} times slowed: median of ${times.length}`, at(0.5), 4);
  report('the same, 95 % under', at(0.95), 6);

  const { made, most } = await bitmaps.jsonValue();
  // Without this, a run in which nothing was rasterised would report 0 and pass the bar.
  if (made === 0) throw new Error('No page became a bitmap.');
  report(`page bitmaps alive at most, of ${made} made`, most, 5, 'at once');
});
process.exit();

/** Counts right after each new one, before an old one has made room for it. */
function watchBitmaps(page: Page) {
  // The handle points at the live object in the page, so the counts can be read at the end, after
  // all the turns.
  return page.evaluateHandle(() => {
    const { canvas } = window.reader;
    // Bound before the method is replaced; the replacement still needs the real one.
    const rasterise = canvas.rasterise.bind(canvas);
    const seen = { made: 0, most: 0 };
    let alive: ReturnType<typeof rasterise>[] = [];
    canvas.rasterise = (...given) => {
      const image = rasterise(...given);
      alive = [...alive, image].filter(({ handle }) => !handle.isDeleted());
      seen.made++;
      seen.most = Math.max(seen.most, alive.length);
      return image;
    };
    return seen;
  });
}

/** In quick succession, so that each turn cuts the one before short. */
function memoryAfterTurns(page: Page, turns: number): Promise<number> {
  return page.evaluate(async (count) => {
    const { engine, memory } = window.reader;
    let last: Promise<boolean> | undefined;
    for (let i = 0; i < count; i++) {
      // Not awaited here, as the next turn is meant to interrupt it. Only the last turn's answer
      // is checked.
      last = engine.next('key');
      await new Promise((resolve) => setTimeout(resolve, 60));
    }
    if (!(await last)) throw new Error('The pages did not turn.');
    return memory() / 2 ** 20;
  }, turns);
}

async function framesToAnswer(page: Page): Promise<number> {
  // Left pending on purpose: the listener has to be in the page before the tap that it waits for.
  const counted = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const count = () => {
          let frames = 0;
          const step = () => {
            frames++;
            // The first frame after the finger lifts counts as 1, so a turn seen to run in the
            // second frame still meets the bar of 2.
            if (window.reader.engine.turnInProgress) resolve(frames);
            else requestAnimationFrame(step);
          };
          requestAnimationFrame(step);
        };
        addEventListener('pointerup', count, { once: true, capture: true });
      }),
  );
  await page.touchscreen.tap(386, 836);
  const frames = await counted;
  // The next tap must find the page at rest, or it would count the turn still running as its own.
  await page.waitForFunction(() => !window.reader.engine.turnInProgress);
  await page.waitForTimeout(300);
  return frames;
}

/** The processor's time, not the clock's: waiting for the graphics processor doesn't count. */
async function scriptTimes(page: Page, tracing: CDPSession): Promise<number[]> {
  // The thread's time comes in microseconds: frames of 300 or less are dropped below, and so are
  // events without one. The rest are divided by 1000.
  const events: { readonly name: string; readonly tdur?: number }[] = [];
  tracing.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as typeof events)));
  // A first, shorter curl before tracing starts, so that one-time work is not in the figures.
  await followFinger(page, 30);
  await tracing.send('Tracing.start', { traceConfig: { includedCategories: ['devtools.timeline'] } });
  await followFinger(page, 120);
  // Listens before tracing is ended, so that the answer can't slip by. The events are complete
  // only once it has come.
  const complete = new Promise((resolve) => tracing.once('Tracing.tracingComplete', resolve));
  await tracing.send('Tracing.end');
  await complete;
  // Frames in which nothing was drawn take next to no time.
  return events.flatMap(({ name, tdur = 0 }) => (name === 'FireAnimationFrame' && tdur > 300 ? [tdur / 1000] : []));
}

async function followFinger(page: Page, frames: number): Promise<void> {
  const finger = await Finger.on(page);
  await finger.touch('touchStart', [{ x: 370, y: 700 }]);
  for (let i = 0; i < frames; i++) {
    // The way swings between 30 and 330 pixels: at frame 63 the finger is near x 40, y 634, and by
    // frame 120 it is most of the way back.
    const way = 30 + 300 * Math.abs(Math.sin(i / 40));
    await finger.touch('touchMove', [{ x: 370 - way, y: 700 - way / 5 }]);
    await page.waitForTimeout(16);
  }
  // Cancelled, not lifted, so the drag doesn't end as a finished swipe.
  await finger.touch('touchCancel');
  await page.waitForTimeout(500);
}
