/*
 * Walks through the reader with the keyboard: looking up words, opening a footnote, selecting,
 * saving an excerpt, changing the page mode and following a link. A few clicks without a pointer
 * stand for a screen reader. The word cursor is the hub: after most detours the focus must return
 * to it, at the same word. It's one long chain, so a changed step shifts the place from which all
 * later ones count.
 */
import type { Page } from '@playwright/test';
import { testBook } from '../../src/engine/book/testing/test_book.ts';
import { expect, startApp, test } from '../testing/app.ts';
import { importAndRead } from '../testing/reading_screen.ts';

test.use({ locale: 'en-US', contextOptions: { reducedMotion: 'reduce' } });

/**
 * The cursor's stops in the first chapter are Rain, 1, fell, softly, Go and further; the key
 * presses below are counted by them.
 */
const book = testBook(
  [
    `<p>Rain<a epub:type="noteref" href="#n">1</a> fell softly. Go <a href="1.xhtml">further</a></p>
     <aside epub:type="footnote" id="n">It was April.</aside>`,
    '<p>Snow came later.</p>',
  ],
  [['Spring', '0.xhtml']],
);

/** Presses the keys, and waits until the control with that key has the focus. */
async function press(page: Page, keys: string, focused: string) {
  // A single space parts the keys, so the space bar is written as “Space”, and a space at the end
  // would give an empty key.
  for (const key of keys.split(' ')) await page.keyboard.press(key);
  await expect(page.getByTestId(focused)).toBeFocused();
  return page.getByTestId(focused);
}

test('keys alone look up, follow, select and set the page mode; the focus comes back each time', async ({ page }) => {
  await startApp(page);
  await importAndRead(page, { name: 'Seasons.epub', content: book });
  const cursor = await press(page, 'Enter', 'word-cursor');
  await expect(cursor).toHaveText('Rain');
  await expect(await press(page, 'Enter', 'reader-translation-card')).toHaveAccessibleName('Rain');
  await press(page, 'Escape', 'word-cursor');
  // One step on from Rain is the footnote's mark, where Enter opens the note instead of a
  // translation.
  await expect(await press(page, 'ArrowRight Enter', 'footnote')).toContainText('It was April.');
  await press(page, 'Escape', 'word-cursor');
  await press(page, 'ArrowRight Shift+Enter', 'reader-translation-card');
  await expect(page.getByTestId('sentence-card')).toBeVisible();
  await press(page, 'Escape', 'word-cursor');
  // The cursor stands on “fell”: the first press selects that word, the second adds “softly”.
  await expect(await press(page, 'Shift+ArrowRight Shift+ArrowRight', 'word-cursor')).toHaveText('fell softly');
  await press(page, 'Enter ArrowRight', 'selection-excerpt');
  await press(page, 'Space', 'word-cursor');
  await expect(page.getByText('Excerpt saved')).toBeVisible();

  // A screen reader's double tap.
  await cursor.dispatchEvent('click');
  // After the excerpt the cursor is on the last word of the selection.
  await expect(page.getByTestId('reader-translation-card')).toHaveAccessibleName('softly');
  await press(page, 'Escape', 'word-cursor');
  await page.getByTestId('reader-text').getByText('Rain').dispatchEvent('click');
  await expect(page.getByTestId('paragraph-card')).toBeVisible();
  await press(page, 'Escape', 'word-cursor');

  await press(page, 'Tab Enter', 'chrome-toc');
  // Four times Tab from the contents button reaches the settings, and six more the entry in their
  // sheet. A new control on the way changes these counts.
  await press(page, 'Tab Tab Tab Tab Enter Tab Tab Tab Tab Tab Tab', 'settings-entry-page-mode');
  await press(page, 'Enter Tab', 'sub-panel-back');
  await page.getByTestId('page-mode-scroll').press('Enter');
  await page.getByTestId('sub-panel-back').focus();
  await press(page, 'Enter', 'settings-entry-page-mode');
  await press(page, 'Escape', 'chrome-edge-handle');

  // The new page mode has laid out the text anew, and the cursor starts again at the first word.
  await expect(await press(page, 'Shift+Tab', 'word-cursor')).toHaveText('Rain');
  // Five steps from Rain: 1, fell, softly, Go, further. `trim` removes the last space, which would
  // become an empty key.
  await expect(await press(page, 'ArrowRight '.repeat(5).trim(), 'word-cursor')).toHaveText('further, link');
  // The link leads to the next chapter, and the focus stays on the cursor, now at the first word
  // there.
  await expect(await press(page, 'Enter', 'word-cursor')).toHaveText('Snow');
});
