/*
 * Uses the reader as screen readers do and checks what they would say. `press` and `touch` imitate
 * two ways of activating an element, `listen` gathers the texts of live regions, and `nameOfFocus`
 * asks the browser what it would announce for the focused element. `listen` has to be called
 * before the thing to be heard happens, and its list grows from then on, so later checks contain
 * the earlier texts too.
 */
import type { Locator, Page } from '@playwright/test';
import { testBook } from '../../src/engine/book/testing/test_book.ts';
import { expect, startApp, test } from '../testing/app.ts';
import { chapterAtRest, openBook } from '../testing/reader_page.ts';
import { importAndRead } from '../testing/reading_screen.ts';
import { Finger } from '../testing/touch.ts';

// With reduced motion the tests don't wait for long animations; the language fixes the names of
// the buttons.
test.use({ locale: 'en-US', contextOptions: { reducedMotion: 'reduce' } });

/** As most screen readers do it: the events go straight to the element, even where no finger could reach it. */
async function press(element: Locator): Promise<void> {
  for (const type of ['pointerdown', 'pointerup', 'click']) {
    // The coordinates are the same for every element, so the app can't rely on them to find out
    // what was meant.
    await element.dispatchEvent(type, { pointerId: 1, clientX: 1, clientY: 1 });
  }
}

/** As VoiceOver does it on iPhones: a touch in the middle of the element, and a click only where nobody takes that. */
async function touch(element: Locator): Promise<void> {
  const page = element.page();
  // Listens at the window, where the event arrives after the handlers of the elements below, and
  // so sees whether one of them has taken the touch.
  const end = await page.evaluateHandle(() => {
    const seen = { isTaken: false };
    const note = (event: Event) => {
      seen.isTaken = event.defaultPrevented;
      // Chromium would make a click of it by itself.
      event.preventDefault();
    };
    // `passive: false` makes sure that the listener may prevent the click; `once` keeps it from
    // swallowing those of later touches.
    addEventListener('touchend', note, { once: true, passive: false });
    return seen;
  });
  const { x, y, width, height } = (await element.boundingBox())!;
  await (await Finger.on(page)).tap({ x: Math.round(x + width / 2), y: Math.round(y + height / 2) });
  // If a handler took the touch, a click on top would do the action twice; if none did, the click
  // is the only thing that can do it.
  if (!(await end.evaluate(({ isTaken }) => isTaken))) await element.dispatchEvent('click');
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** Gives a function that tells all that live regions have said: each text that comes into one or back into reach. */
async function listen(page: Page, regions: string): Promise<() => Promise<string[]>> {
  const said = await page.evaluateHandle((regions) => {
    const texts: string[] = [];
    const hear = (root: Node) => {
      const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
      // The walk starts at the root itself because a tree walker doesn't return its own root, and
      // a changed text node arrives here as just that.
      for (let node: Node | null = root; node; node = walker.nextNode()) {
        const isLive = node.parentElement?.closest(regions);
        // Text in an inert part isn't spoken, so it isn't recorded either.
        if (node instanceof Text && isLive && !isLive.closest('[inert]')) texts.push(node.data);
      }
    };
    // Added nodes are heard for a changed list, and the target for the rest: a text with new
    // content, or an element whose `inert` has changed. So text that is still in a region when it
    // comes back into reach is heard a second time.
    new MutationObserver((changes) => {
      for (const { type, target, addedNodes } of changes) (type === 'childList' ? addedNodes : [target]).forEach(hear);
    }).observe(document, { subtree: true, childList: true, characterData: true, attributeFilter: ['inert'] });
    return texts;
  }, regions);
  // Unlike a log that is emptied on reading, this gives everything since the start.
  return () => said.evaluate((texts) => texts);
}

/** What screen readers say when the focus comes. Browsers also make a name of what an element holds. */
async function nameOfFocus(page: Page): Promise<string> {
  // The name that the browser computes is read through Chromium's debugging protocol, as the
  // page's scripts can't ask for it.
  const session = await page.context().newCDPSession(page);
  const { result } = await session.send('Runtime.evaluate', { expression: 'document.activeElement' });
  const { nodes } = await session.send('Accessibility.getPartialAXTree', {
    objectId: result.objectId!,
    fetchRelatives: false,
  });
  return nodes[0]!.name!.value;
}

test('each page is told once, whole and in order: after each turn, also back from the end, but not after a card', async ({
  page,
}) => {
  await startApp(page);
  const news = '[data-testid=reader-view] [aria-live=polite]';
  // Listening starts before the import, so that the first page is heard as well.
  const said = await listen(page, news);
  const book = testBook(['<h1>Spring</h1><p>Rain fell.</p><p>It was April.</p>', '<h1>Winter</h1><p>Snow came.</p>']);
  await importAndRead(page, { name: 'Seasons.epub', content: book });
  const [spring, winter] = ['Spring\nRain fell.\nIt was April.', 'Winter\nSnow came.'];
  await expect.poll(said).toEqual([spring]);
  await page.keyboard.press('ArrowRight');
  await expect.poll(said).toEqual([spring, winter]);

  // The region is emptied once it has spoken. Otherwise its text would come back into reach when
  // the card closes, and the page would be told again.
  await expect(page.locator(news)).toBeEmpty();
  await press(page.getByTestId('reader-text').getByText('Snow'));
  await expect(page.getByTestId('paragraph-card')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByTestId('paragraph-card')).toHaveCount(0);
  expect(await said()).toEqual([spring, winter]);
  // The focus returns to something without a name, so nothing is said on top of the page.
  expect(await nameOfFocus(page)).toBe('');

  // The book ends with Winter, so this leads to the end page, where the focus goes to a button.
  // Coming back tells Winter once more, hence twice in the list.
  await press(button(page, 'Next page'));
  await expect.poll(() => nameOfFocus(page)).toBe('Reading details');
  await press(button(page, 'Previous page'));
  await expect.poll(said).toEqual([spring, winter, winter]);
});

for (const [name, rtl, pageMode] of [
  ['from left to right', false, 'slide'],
  ['from right to left', true, 'slide'],
  ['as a flow', false, 'scroll'],
] as const) {
  test(`a screen reader turns the pages of a book that runs ${name}`, async ({ page }) => {
    await openBook(page, testBook(['<p>0</p>', '<p>1</p>', '<p>2</p>'], [], { rtl }), { pageMode });
    // Goes 0, 1, 2, 1, 0, with each way of activating used once in each direction. “Next” means
    // the order of reading, so the numbers are the same from right to left.
    for (const [act, to, chapter] of [
      [press, 'Next', 1],
      [touch, 'Next', 2],
      [press, 'Previous', 1],
      [touch, 'Previous', 0],
    ] as const) {
      await act(button(page, `${to} page`));
      await expect.poll(() => chapterAtRest(page)).toBe(chapter);
    }
  });
}

for (const [name, act] of Object.entries({ press, touch }))
  test(`a screen reader’s ${name} leads to any word and paragraph and looks it up`, async ({ page }) => {
    await startApp(page);
    await importAndRead(page, {
      name: 'Seasons.epub',
      content: testBook(['<p>Rain fell softly.</p><p>It was April.</p>']),
    });
    const cursor = page.getByTestId('word-cursor');
    // The first move finds the first word. “Next line” leads from Rain to It, as the second
    // paragraph starts a new line.
    for (const [move, word] of [
      ['Next word', 'Rain'],
      ['Next line', 'It'],
      ['Next word', 'was'],
      ['Next word', 'April'],
      ['Previous word', 'was'],
    ] as const) {
      await act(button(page, move));
      await expect(cursor).toHaveText(word);
    }
    await act(cursor);
    await expect(page.getByTestId('reader-translation-card')).toHaveAccessibleName('was');
    await page.keyboard.press('Escape');
    await expect(page.getByTestId('reader-translation-card')).toHaveCount(0);
    // Without the focus the cursor holds no text but keeps its place: activating it again brings
    // back “was”.
    await cursor.blur();
    await expect(cursor).toHaveText('');
    await act(cursor);
    await expect(cursor).toHaveText('was');
    await act(page.getByTestId('reader-text').getByText('Rain'));
    await expect(page.getByTestId('paragraph-card')).toBeVisible();
  });

test('a saved note is told after the word to which the focus returns, which would silence it', async ({ page }) => {
  await startApp(page);
  await importAndRead(page, { name: 'Seasons.epub', content: testBook(['<p>Rain fell softly.</p>']) });
  const said = await listen(page, '[aria-live=assertive], [role=status]');
  await press(button(page, 'Next word'));
  await expect.poll(said).toEqual(['Rain']);
  await page.keyboard.press('Shift+ArrowRight');
  await page.getByTestId('selection-note').press('Enter');
  await page.getByTestId('reader-note-body').fill('Again?');
  await page.getByTestId('reader-note-save').press('Enter');
  await expect(page.getByTestId('word-cursor')).toHaveText('Rain');
  // Two steps: first wait until the message has come at all, then see that nothing was said after
  // it, as the returning word would cut it off.
  await expect.poll(said).toContain('Note saved');
  expect((await said()).at(-1)).toBe('Note saved');
});
