import type { Locator, Page } from '@playwright/test';
import { testBook } from '../../src/engine/book/testing/test_book.ts';
import { expect, startApp, test } from '../testing/app.ts';
import { chapterAtRest, openBook } from '../testing/reader_page.ts';
import { importAndRead } from '../testing/reading_screen.ts';

test.use({ locale: 'en-US', contextOptions: { reducedMotion: 'reduce' } });

/** As screen readers do it: the events go straight to the element, even where no finger could reach it. */
async function press(element: Locator): Promise<void> {
  for (const type of ['pointerdown', 'pointerup', 'click']) {
    await element.dispatchEvent(type, { pointerId: 1, clientX: 1, clientY: 1 });
  }
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** Gives a function that tells all that the page's live region has said: each text that comes into it or back into reach. */
async function listen(page: Page): Promise<() => Promise<string[]>> {
  const said = await page.evaluateHandle(() => {
    const texts: string[] = [];
    const hear = (root: Node) => {
      const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
      for (let node: Node | null = root; node; node = walker.nextNode()) {
        const isLive = node.parentElement?.closest('[data-testid=reader-view] [aria-live=polite]');
        if (node instanceof Text && isLive && !isLive.closest('[inert]')) texts.push(node.data);
      }
    };
    new MutationObserver((changes) => {
      for (const { type, target, addedNodes } of changes) (type === 'childList' ? addedNodes : [target]).forEach(hear);
    }).observe(document, { subtree: true, childList: true, characterData: true, attributeFilter: ['inert'] });
    return texts;
  });
  return () => said.evaluate((texts) => texts);
}

/** What screen readers say when the focus comes. Browsers also make a name of what an element holds. */
async function nameOfFocus(page: Page): Promise<string> {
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
  const said = await listen(page);
  const book = testBook(['<h1>Spring</h1><p>Rain fell.</p><p>It was April.</p>', '<h1>Winter</h1><p>Snow came.</p>']);
  await importAndRead(page, { name: 'Seasons.epub', content: book });
  const [spring, winter] = ['Spring\nRain fell.\nIt was April.', 'Winter\nSnow came.'];
  await expect.poll(said).toEqual([spring]);
  await page.keyboard.press('ArrowRight');
  await expect.poll(said).toEqual([spring, winter]);

  await expect(page.locator('[data-testid=reader-view] [aria-live=polite]')).toBeEmpty();
  await press(page.getByTestId('reader-text').getByText('Snow'));
  await expect(page.getByTestId('paragraph-card')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByTestId('paragraph-card')).toHaveCount(0);
  expect(await said()).toEqual([spring, winter]);
  expect(await nameOfFocus(page)).toBe('');

  await press(button(page, 'Next page'));
  await expect(page.getByTestId('reader-end-detail-page')).toBeInViewport();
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
    for (const [to, chapter] of [
      ['Next', 1],
      ['Next', 2],
      ['Previous', 1],
    ] as const) {
      await press(button(page, `${to} page`));
      await expect.poll(() => chapterAtRest(page)).toBe(chapter);
    }
  });
}

test('a screen reader’s presses lead to any word and look it up', async ({ page }) => {
  await startApp(page);
  await importAndRead(page, {
    name: 'Seasons.epub',
    content: testBook(['<p>Rain fell softly.</p><p>It was April.</p>']),
  });
  const cursor = page.getByTestId('word-cursor');
  for (const [move, word] of [
    ['Next word', 'Rain'],
    ['Next line', 'It'],
    ['Next word', 'was'],
    ['Next word', 'April'],
    ['Previous word', 'was'],
  ] as const) {
    await press(button(page, move));
    await expect(cursor).toHaveText(word);
  }
  await press(cursor);
  await expect(page.getByTestId('reader-translation-card')).toHaveAccessibleName('was');
});
