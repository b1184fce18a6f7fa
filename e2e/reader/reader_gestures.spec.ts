/*
 * Runs one script of drags, taps and keys on a book of eight one-page chapters, in four layouts:
 * one page or a spread, left to right or right to left. As a chapter is a page, the number of the
 * chapter at rest tells which page is open. Every step starts from where the one before left the
 * book, so the order matters. Taking the log also empties it, which lets the end of the script
 * check each swipe by itself.
 */
import { testBook } from '../../src/engine/book/testing/test_book.ts';
import { expect, test } from '../testing/app.ts';
import { chapterAtRest, openBook, takeLog } from '../testing/reader_page.ts';
import { Finger } from '../testing/touch.ts';

/** One page a chapter. */
const chapters = Array.from({ length: 8 }, (_, i) => `<p>Chapter ${i}</p>`);

for (const layout of [
  { rtl: false, spread: false },
  { rtl: true, spread: false },
  { rtl: false, spread: true },
  { rtl: true, spread: true },
]) {
  const name = `${layout.spread ? 'two pages' : 'one page'}, ${layout.rtl ? 'right to left' : 'left to right'}`;
  test(`fingers and keys turn pages: ${name}`, async ({ page }) => {
    if (layout.spread) await page.setViewportSize({ width: 1100, height: 800 });
    const settings = { layoutMode: layout.spread ? 'spread' : 'single' };
    await openBook(page, testBook(chapters, [], layout), settings);
    const finger = await Finger.on(page);
    const { width, height } = page.viewportSize()!;
    const y = height - 60;
    // A spread holds two chapters, so one turn leads from chapter 0 to 2 and the next one to 4.
    const step = layout.spread ? 2 : 1;
    // Fingers go from where the next page comes from, as the book is read.
    const at = (share: number) => ({ x: (layout.rtl ? 1 - share : share) * width, y });
    // The gesture is already running when its promise comes in here; this waits for its end and
    // then for the page to rest.
    const after = async (act: Promise<unknown>) => {
      await act;
      return chapterAtRest(page);
    };
    // Drags far enough for a turn but keeps the finger down, so that `act` alone decides how the
    // touch ends.
    const lifted = async (act: () => Promise<void>) => {
      await finger.touch('touchStart', [at(0.9)]);
      await finger.moveTo(at(0.9), at(0.3));
      await act();
      return chapterAtRest(page);
    };
    const tap = (share: number) => page.touchscreen.tap(at(share).x, y);

    expect(await after(finger.drag(at(0.9), at(0.2)))).toBe(step);
    expect(await after(tap(0.02))).toBe(0);
    expect(await after(tap(0.98))).toBe(step);
    expect(await after(tap(0.02))).toBe(0);
    expect(await after(finger.drag(at(0.9), at(0.2)))).toBe(step);
    // Pulled by a twentieth of the width, the page falls back; the next line pulls it by a fifth,
    // and the throw makes that a turn.
    expect(await after(finger.drag(at(0.9), at(0.85)))).toBe(step);
    expect(await after(finger.drag(at(0.9), at(0.7), { throws: true }))).toBe(2 * step);
    expect(await after(finger.drag(at(0.2), at(0.9)))).toBe(step);

    // Waits before lifting, so that the way back doesn't end as a throw.
    const pullBack = async () => {
      await finger.moveTo(at(0.3), at(0.95));
      await page.waitForTimeout(100);
      await finger.touch('touchEnd');
    };
    expect(await lifted(pullBack)).toBe(step);
    expect(await lifted(() => finger.touch('touchCancel'))).toBe(step);
    const secondFinger = async () => {
      await finger.touch('touchStart', [at(0.3), { x: 200, y: 200 }]);
      await finger.touch('touchEnd');
    };
    expect(await lifted(secondFinger)).toBe(step);

    const [forwards, back] = layout.rtl ? ['ArrowLeft', 'ArrowRight'] : ['ArrowRight', 'ArrowLeft'];
    expect(await after(page.keyboard.press(forwards))).toBe(2 * step);
    expect(await after(page.keyboard.press(back))).toBe(step);
    // With Alt the arrows belong to the browser's history, so the page has to stay.
    expect(await after(page.keyboard.press(`Alt+${back}`))).toBe(step);
    expect(await after(page.keyboard.press('Space'))).toBe(2 * step);
    expect(await after(page.keyboard.press('Shift+Space'))).toBe(step);
    expect(await takeLog(page)).toEqual([]);

    // The way out is at the left edge in all books.
    const swipe = () => finger.drag({ x: 8, y }, { x: 200, y });
    // Were it a page drag, this would turn a page in either direction of reading. The first swipe
    // brings the bars, the second leaves.
    expect(await after(swipe())).toBe(step);
    expect(await takeLog(page)).toEqual(['bars true']);
    expect(await after(swipe())).toBe(step);
    expect(await takeLog(page)).toEqual(['exit']);
  });
}
