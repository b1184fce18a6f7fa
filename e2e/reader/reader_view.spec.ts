/*
 * Checks the page view by itself, with small books made for each test: footnotes and links, the
 * page after the last one, sharpness, the loss of the graphics context, scrolling and automatic
 * paging. Touches go in at fixed points of a screen 390 wide and 844 high, and results come from
 * the engine at `window.reader`, the log and screenshots. Where timing decides the result, the
 * page's clock is installed before the book opens and then stopped, so that time passes only when
 * a test says so.
 */
import type { Page } from '@playwright/test';
import { testBook } from '../../src/engine/book/testing/test_book.ts';
import { expect, test } from '../testing/app.ts';
import { chapterAtRest, greatestDifference, openBook, takeLog } from '../testing/reader_page.ts';
import { Finger } from '../testing/touch.ts';

test.use({ locale: 'en-US' });

/**
 * The height at which taps turn pages, near the lower edge: x = 382 leads forwards and x = 8 back.
 */
const bottom = 800;

/** The middle of the first link that leads there. */
function linkTo(page: Page, href: string): Promise<{ x: number; y: number }> {
  // Links are painted by the engine, so it's asked point by point, on a grid of 6. On a screen 390
  // wide, the tested x runs from 74 to 338. The returned point is the very one that was tested, so
  // a tap there is sure to meet the link.
  return page.evaluate((wanted) => {
    const { engine } = window.reader;
    const tester = engine.createHitTester(engine.visibleFragments);
    for (let y = 0; y < innerHeight; y += 6) {
      for (let x = 60; x < innerWidth - 60; x += 6) {
        if (tester.linkAt({ x: x + 14, y: y + 14 })?.href.endsWith(wanted)) return { x: x + 14, y: y + 14 };
      }
    }
    // Fails here, with the link's name, instead of later at a tap that leads nowhere.
    throw new Error(`There is no link to ${wanted}.`);
  }, href);
}

for (const rtl of [false, true]) {
  test(`a footnote opens over its page, a link leads away: ${rtl ? 'right to left' : 'left to right'}`, async ({
    page,
  }) => {
    // Sixty sentences are more than the sheet can show at once, which the scrolling below depends
    // on.
    const note = 'What the note says, at some length. '.repeat(60);
    const text = `<p>Words <a href="2.xhtml">elsewhere</a> and a note<a epub:type="noteref" href="#n">*</a>.</p>`;
    await openBook(
      page,
      testBook([`${text}<aside id="n"><p>${note}</p></aside>`, '<p>1</p>', '<p>2</p>'], [], { rtl }),
    );
    const mark = await linkTo(page, '#n');
    await page.touchscreen.tap(mark.x, mark.y);
    const sheet = page.getByTestId('footnote');
    await expect(sheet).toContainText('FootnoteWhat the note says');
    // A long note scrolls, and its title stays.
    await expect(sheet).toBeInViewport({ ratio: 1 });
    await page.getByTestId('footnote-body').evaluate((element) => element.scrollIntoView({ block: 'end' }));
    await expect(sheet.getByRole('heading')).toBeInViewport({ ratio: 1 });
    // With the sheet open, the key must not turn the page beneath it; that is checked below, by
    // the chapter after the sheet has closed.
    await page.keyboard.press('ArrowRight');
    // Going back in the history has to close the note and leave the book open.
    await page.goBack();
    await expect(sheet).toHaveCount(0);
    expect(await chapterAtRest(page)).toBe(0);

    const link = await linkTo(page, '2.xhtml');
    await page.touchscreen.tap(link.x, link.y);
    await expect(page.getByTestId('reader-text')).toHaveText('2');
  });
}

test('a double tap on a footnote’s mark leaves the note open, a later tap beside it closes it', async ({ page }) => {
  // The clock has to be installed before the page loads, or the page's timers would run on real
  // time.
  await page.clock.install();
  await openBook(page, testBook(['<p>A note<a epub:type="noteref" href="#n">*</a>.</p><aside id="n">Short</aside>']));
  const mark = await linkTo(page, '#n');
  const sheet = page.getByTestId('footnote');
  // However slow the machine, no time passes between the two taps.
  await page.clock.pauseAt(Date.now() + 60_000);
  await page.touchscreen.tap(mark.x, mark.y);
  await expect(sheet).toBeInViewport();
  await page.touchscreen.tap(mark.x, mark.y);
  // Lets any timer that waited for a second tap run out before the sheet is looked at again.
  await page.clock.runFor(1000);
  await expect(sheet).toBeInViewport();

  // With time running again, a tap at the same point is a new one and falls beside the sheet, so
  // it closes the note.
  await page.clock.resume();
  await page.touchscreen.tap(mark.x, mark.y);
  await expect(sheet).toHaveCount(0);
});

for (const webgl of [true, false]) {
  test(`the page after the last one is turned to like any other, ${webgl ? 'with' : 'without'} WebGL`, async ({
    page,
  }) => {
    // Runs before the page's own scripts, so the app never gets a WebGL context to begin with.
    // Other kinds, such as 2d, still go to the browser's method, with the canvas as `this`.
    await page.addInitScript((hasWebgl) => {
      const { getContext } = HTMLCanvasElement.prototype;
      HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, type: string, ...rest: unknown[]) {
        return !hasWebgl && type.startsWith('webgl') ? null : Reflect.apply(getContext, this, [type, ...rest]);
      } as typeof getContext;
    }, webgl);
    await openBook(page, testBook(['<p>Only this</p>']), { end: '' });
    const finger = await Finger.on(page);
    const endPage = page.getByTestId('reader-end-page');
    await page.touchscreen.tap(382, bottom);
    // With a single page in the book, the first tap forwards already leads beyond its end.
    await expect.poll(() => takeLog(page)).toEqual(['end reached', 'end page true']);
    await expect(endPage).toBeInViewport({ ratio: 1 });
    // Screen readers, too, find no other page.
    await expect(page.locator('[inert]').getByTestId('reader-text')).toHaveCount(1);
    await page.getByTestId('end-button').tap();
    expect(await takeLog(page)).toEqual(['end button']);

    const row = page.getByTestId('end-row');
    // The row scrolls sideways by itself. The first drag goes right, where the row is already at
    // its start, and must not turn back to the book; the second scrolls it. The empty log proves
    // both.
    const { y } = (await row.boundingBox())!;
    await finger.drag({ x: 100, y: y + 60 }, { x: 300, y: y + 60 });
    await finger.drag({ x: 300, y: y + 60 }, { x: 100, y: y + 60 });
    expect(await row.evaluate((element) => element.scrollLeft)).toBeGreaterThan(50);
    expect(await takeLog(page)).toEqual([]);

    // The same movement below the row does belong to the page and turns back.
    await finger.drag({ x: 60, y: bottom }, { x: 340, y: bottom });
    await expect.poll(() => takeLog(page)).toEqual(['end page false']);
    // The book's page covers it again.
    expect(await page.evaluate(() => document.elementFromPoint(200, 100)?.tagName)).toBe('CANVAS');
  });
}

test.describe('on a sharp screen', () => {
  test.use({ deviceScaleFactor: 3 });

  test('a page has the pixels of the screen, and what still lies flat stays as it was when the page starts to bend', async ({
    page,
  }) => {
    await page.clock.install();
    await openBook(page, testBook(['<p>Some words to look at</p>'.repeat(12), '<p>Next</p>']));
    // At three pixels to a point, a canvas across the screen of 390 needs 1170.
    expect(await page.evaluate(() => document.querySelector('canvas')!.width)).toBe(3 * 390);
    await page.waitForTimeout(500);
    await page.clock.pauseAt(Date.now() + 60_000);
    // The left 200 points at full height: the turn starts at the right edge, so this part is still
    // flat after one frame.
    const flatPart = () => page.screenshot({ clip: { x: 0, y: 0, width: 200, height: 844 } });
    const before = await flatPart();
    await page.touchscreen.tap(382, bottom);
    // One frame: with a second one the bend would reach this part of the page.
    await page.clock.runFor(16);
    // Without this check the comparison would also succeed if the tap had started nothing at all.
    expect(await page.evaluate(() => window.reader.engine.turnInProgress)).toBe(true);
    // Small differences in colour are allowed, as the bending page is drawn in another way than
    // the resting one.
    expect(await greatestDifference(page, before, await flatPart())).toBeLessThan(10);
  });
});

test('after the graphics memory was taken away, the same page is back', async ({ page }) => {
  await openBook(page, testBook(['<p>Only this</p>'.repeat(9), '<p>Next</p>']));
  // The page has no number before all are counted.
  await page.waitForFunction(() => window.reader.engine.bookPageTotal !== undefined);
  await page.waitForTimeout(300);
  const before = await page.screenshot();
  await page.evaluate(async () => {
    // Asking a canvas again for the same kind of context returns the one the engine draws with, so
    // losing it here hits the engine.
    const context = document.querySelector('canvas')!.getContext('webgl2')!;
    const loss = context.getExtension('WEBGL_lose_context')!;
    loss.loseContext();
    // The browser reports the loss in an event of its own, later than the call. The context can't
    // be restored before that, hence the pause between the two.
    await new Promise((resolve) => setTimeout(resolve, 300));
    loss.restoreContext();
    await new Promise((resolve) => setTimeout(resolve, 300));
  });
  await expect.poll(async () => (await page.screenshot()).equals(before)).toBe(true);
  // A picture alone could be a leftover. Turning forwards and back shows that pages can be drawn
  // anew, and the result must equal the first screenshot byte for byte.
  await page.touchscreen.tap(382, bottom);
  expect(await chapterAtRest(page)).toBe(1);
  await page.touchscreen.tap(8, bottom);
  expect(await chapterAtRest(page)).toBe(0);
  await expect.poll(async () => (await page.screenshot()).equals(before)).toBe(true);
});

test('a flow scrolls under the finger and runs on; pulled beyond its end, the next chapter comes', async ({ page }) => {
  const long = Array.from({ length: 60 }, (_, i) => `<p>Paragraph ${i}</p>`).join('');
  await openBook(page, testBook([long, '<p>Next chapter</p>']), { pageMode: 'scroll' });
  const offset = () => page.evaluate(() => window.reader.engine.scrollOffset);
  const finger = await Finger.on(page);
  await finger.drag({ x: 200, y: 700 }, { x: 200, y: 500 });
  const dragged = await offset();
  // The finger goes 200; a little less is fine, since the first bit of a drag may be spent on
  // telling it from a tap.
  expect(dragged).toBeGreaterThan(150);
  expect(dragged).toBeLessThan(210);
  await finger.drag({ x: 200, y: 700 }, { x: 200, y: 500 }, { throws: true });
  // The finger accounts for about 200 of these 500, so at least some 300 must come from running on
  // after the throw.
  await expect.poll(offset).toBeGreaterThan(dragged + 500);

  // Rests a finger on the text first, so that no movement left from the throw mixes with the jump.
  // The target of a million is far beyond the end of sixty paragraphs.
  await finger.hold({ x: 200, y: 500 }, 50);
  await page.evaluate(() => window.reader.engine.scrollTo(1e6));
  // Pulled 80 beyond the end, the flow stays in its chapter; pulled 300, it goes on to the next.
  await finger.drag({ x: 200, y: 700 }, { x: 200, y: 620 });
  expect(await chapterAtRest(page)).toBe(0);
  await finger.drag({ x: 200, y: 700 }, { x: 200, y: 400 });
  await expect(page.getByTestId('reader-text')).toHaveText('Next chapter');
  expect(await offset()).toBe(0);
  await finger.drag({ x: 200, y: 300 }, { x: 200, y: 600 });
  // Pulled down at its start, a chapter gives way to the one before, which shows its last
  // paragraph and not its first.
  await expect(page.getByTestId('reader-text')).toContainText('Paragraph 59');
});

test('a finger that rests on the page while its text begins to scroll does not hold up the pages afterwards', async ({
  page,
}) => {
  await openBook(page, testBook(['<p>One page</p>', '<p>Another</p>']));
  const finger = await Finger.on(page);
  // The finger goes down while the pages still lie still and lifts when the text is flowing, so
  // the touch begins in one mode and ends in the other.
  await finger.touch('touchStart', [{ x: 200, y: 400 }]);
  await page.evaluate(() =>
    window.reader.engine.startAutoPage({ speed: 1, direction: 'vertical', guideColor: 'none' }),
  );
  await page.waitForFunction(() => window.reader.engine.isFlowing);
  await page.waitForTimeout(100);
  await finger.touch('touchEnd');
  await page.evaluate(() => window.reader.engine.stopAutoPage());
  // Both are needed: the flow must have ended and the pages must be ready again, or the tap would
  // come too early.
  await page.waitForFunction(() => !window.reader.engine.isFlowing && window.reader.engine.ready.value);
  await page.waitForTimeout(100);
  await page.touchscreen.tap(382, bottom);
  expect(await chapterAtRest(page)).toBe(1);
});
