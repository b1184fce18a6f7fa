/*
 * Runs an AutoPager against a made-up book under fake timers, so that minutes of reading pass at
 * once. The book's hooks record the guide, the page, the scrolled distance and the reasons for
 * stopping, and each test moves the time on and compares that record. The expected times follow
 * from 20,000 ms a page at speed 1.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { rect, type Rect, groupLineRects } from '../../../common/geometry.ts';
import { AutoPager, type AutoPageConfig, autoPageDwell } from './auto_pager.ts';

const config: AutoPageConfig = { speed: 1, direction: 'horizontal', guideColor: 'blue' };

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

function openBook({ pages = 3, lines = 4, turnTakes = 300 } = {}) {
  const book = {
    ...{ page: 0, guide: undefined as Rect | undefined, progress: 0, stopped: [] as string[], scrolled: 0 },
    /** Time that has passed without a timer. */
    stalled: 0,
  };
  const pager = new AutoPager(
    {
      turnPage: async () => {
        // The page changes only after this wait, which leaves a span in which the pager is busy
        // with a turn.
        await new Promise((resolve) => setTimeout(resolve, turnTakes));
        if (book.page + 1 >= pages) return false;
        book.page++;
        return true;
      },
      pageLineRects: () => Array.from({ length: lines }, (_, i) => rect(0, 100 * i, 300, 20)),
      showGuide: (guide) => (book.guide = guide),
      viewportSize: () => ({ width: 390, height: 800 }),
      horizontalMargin: () => 27,
      scrollBy: (pixels) => (book.scrolled += pixels),
      atSectionEnd: () => book.scrolled >= 1000,
      nextSection: async () => false,
    },
    { onStopped: (reason) => book.stopped.push(reason), onProgress: (progress) => (book.progress = progress) },
    () => performance.now() + book.stalled,
  );
  return { book, pager };
}

// Four lines share 20,000 ms, so the guide stays 5,000 ms on each, 2 above the line's top.
test('the guide goes from line to line, the page turns when its time is over, and the end stops the run', async () => {
  const { book, pager } = openBook({ pages: 2 });
  pager.start(config, false);
  const tops: (number | undefined)[] = [];
  for (let i = 0; i < 4; i++) {
    tops.push(book.guide?.top);
    await vi.advanceTimersByTimeAsync(5000);
  }
  expect(tops).toEqual([-2, 98, 198, 298]);
  expect([book.page, book.guide]).toEqual([0, undefined]);
  // 300 ms for the turn and 80 for the rest before the new lines are read.
  await vi.advanceTimersByTimeAsync(300 + 80);
  expect([book.page, book.guide?.top]).toEqual([1, -2]);
  // The second page's 20,000 ms, then 300 for a turn that finds no further page.
  await vi.advanceTimersByTimeAsync(20_300);
  expect(book).toMatchObject({ page: 1, guide: undefined, progress: 0, stopped: ['end'] });
  expect(vi.getTimerCount()).toBe(0);
});

test('a pause keeps the time already spent on the page', async () => {
  const { book, pager } = openBook();
  pager.start(config, false);
  await vi.advanceTimersByTimeAsync(7000);
  pager.pause();
  expect(book).toMatchObject({ progress: 0.35, guide: undefined });
  await vi.advanceTimersByTimeAsync(60_000);
  pager.resume();
  expect(book).toMatchObject({ page: 0, progress: 0.35 });
  // Another guide colour keeps the run going. 7,000 + 12,900 ms is still 100 short of the page's
  // time; the next 500 cover that and the turn of 300.
  pager.update({ ...config, guideColor: 'none' }, false);
  await vi.advanceTimersByTimeAsync(12_900);
  expect(book).toMatchObject({ page: 0, guide: undefined });
  await vi.advanceTimersByTimeAsync(500);
  expect(book.page).toBe(1);
});

test('a new run waits for the turn of the old one', async () => {
  const { book, pager } = openBook({ turnTakes: 1000 });
  pager.start(config, false);
  await vi.advanceTimersByTimeAsync(20_100);
  // The turn began at 20,000 ms and ends at 21,000. The new run starts right then, without the
  // rest, and at speed 2 needs 10,000 ms for the page and 1,000 for its turn.
  pager.update({ ...config, speed: 2 }, false);
  expect(book.guide).toBeUndefined();
  await vi.advanceTimersByTimeAsync(900);
  expect(book).toMatchObject({ page: 1, guide: { top: -2 } });
  await vi.advanceTimersByTimeAsync(11_000);
  expect(book.page).toBe(2);
  pager.stop('manual');
  pager.stop('manual');
  expect(book.stopped).toEqual(['manual']);
});

test('scrolling covers one view in the time of a page, and leaves time to read the last one', async () => {
  const { book, pager } = openBook();
  pager.start({ ...config, direction: 'vertical' }, true);
  expect(book.guide).toEqual(rect(27, 256, 336, 6));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(book.scrolled).toBeCloseTo(400, -1);
  // The clock jumps by 5,000 ms, but one step counts 100 at most. At 40 pixels a second that adds
  // 4 pixels instead of about 200.
  book.stalled = 5000;
  await vi.advanceTimersByTimeAsync(100);
  expect(book.scrolled).toBeCloseTo(410, -1);
  // Reaches the section's end at 1,000 pixels with some 0.7 s to spare. The last view then stays
  // for 20 s, so 19 more don't end the run and another one does.
  await vi.advanceTimersByTimeAsync(15_500);
  const { scrolled } = book;
  await vi.advanceTimersByTimeAsync(19_000);
  expect(book).toMatchObject({ stopped: [], scrolled });
  await vi.advanceTimersByTimeAsync(1_000);
  expect(book).toMatchObject({ stopped: ['end'], guide: undefined });
  expect(vi.getTimerCount()).toBe(0);
});

test('speeds and lines', () => {
  // Speeds are held between 0.5 and 3, and one that is no number counts as 1.
  expect([0.2, 1, 5, Number.NaN].map((speed) => Math.round(autoPageDwell(speed)))).toEqual([
    40_000, 20_000, 6667, 20_000,
  ]);
  // The first two overlap by 7 in height and become one line, though the right piece comes first.
  // The third reaches only 5 into that line and stays apart.
  const pieces = [rect(50, 13, 20, 10), rect(0, 10, 40, 10), rect(0, 18, 40, 10)];
  expect(groupLineRects(pieces)).toEqual([{ left: 0, top: 10, right: 70, bottom: 23 }, rect(0, 18, 40, 10)]);
});
