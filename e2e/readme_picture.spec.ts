import type { Page } from '@playwright/test';
import { buildEpub } from '../src/data/import/build_epub.ts';
import { corpus, corpusBook } from '../tools/corpus.ts';
import { settle, tapWord } from './journeys/in_the_book.ts';
import { expect, openSettings, startApp, test } from './testing/app.ts';
import { importAndRead, leaveBook, openFromShelf } from './testing/reading_screen.ts';

const novels = [
  ['The Woman in White', 'Wilkie Collins', 'en', 'chapters/en-the-woman-in-white.txt'],
  ['Les Trois Mousquetaires', 'Alexandre Dumas', 'fr', 'books/trois-mousquetaires.fr.txt'],
  ['La Regenta', 'Leopoldo Alas', 'es', 'chapters/es-la-regenta.txt'],
  ['Don Quijote', 'Cervantes', 'es', 'books/don-quijote.es.txt'],
  ['Effi Briest', 'Theodor Fontane', 'de', 'chapters/de-effi-briest.txt'],
  ['Madame Bovary', 'Gustave Flaubert', 'fr', 'chapters/fr-madame-bovary.txt'],
  ['Persuasion', 'Jane Austen', 'en', 'chapters/en-persuasion.txt'],
] as const;

/** Day by day: the book, the pages read in it, and the words looked up. */
const diary = [
  ['La Regenta', 2, 2],
  ['La Regenta', 3, 3],
  ['Don Quijote', 3, 3],
  ['Don Quijote', 4, 2],
  ['Effi Briest', 3, 3],
  ['Effi Briest', 4, 2],
  ['Effi Briest', 3, 2],
  ['Madame Bovary', 5, 2],
  ['Madame Bovary', 4, 1],
  ['Persuasion', 4, 2],
  ['Madame Bovary', 6, 1],
  ['Persuasion', 5, 1],
  ['Persuasion', 6, 1],
] as const;
const day = 86_400_000;

test.use({ locale: 'en-US', deviceScaleFactor: 2, contextOptions: { reducedMotion: 'reduce' } });

/** Letters such as a phone has, whatever the machine that draws the picture has. */
function usePhoneFonts(): void {
  for (const weight of ['400', '700']) {
    document.fonts.add(new FontFace('Phone', `url(/noto_sans_${weight}.woff2)`, { weight }));
    document.fonts.add(new FontFace('Georgia', `url(/source_serif_4_${weight}.woff2)`, { weight }));
  }
  addEventListener('DOMContentLoaded', () => (document.body.style.fontFamily = 'Phone, "Noto Sans SC"'));
}

async function read(page: Page, pages: number, words: number): Promise<void> {
  const text = page.getByTestId('reader-text');
  for (let i = pages; i > 0; i--) {
    await settle(page);
    const before = await text.textContent();
    await page.keyboard.press('ArrowRight');
    await expect(text).not.toHaveText(before!);
    await page.clock.runFor('02:00');
    if (i > words) continue;
    await tapWord(page, 400);
    await expect(page.getByTestId('ai-polish-body')).toHaveAttribute('data-state', 'done');
    await page.keyboard.press('Escape');
  }
}

test('the picture in the README', async ({ page }, { config }) => {
  test.skip(!/all|changed/.test(config.updateSnapshots), 'drawn anew with: npm run e2e -- readme --update-snapshots');
  test.skip(!corpus, 'The books are missing.');
  test.setTimeout(400_000);
  const pictures: string[] = [];
  const take = async () => {
    await page.clock.runFor('05');
    await page.evaluate(() => document.fonts.ready);
    pictures.push((await page.screenshot({ animations: 'disabled' })).toString('base64'));
  };
  const firstDay = new Date().setHours(9) - (diary.length - 1) * day;
  await page.clock.install({ time: firstDay });
  await page.addInitScript(usePhoneFonts);
  // As browsers do for those who read so much: else the shelf advises to install the app.
  await page.addInitScript(() => (navigator.storage.persist = async () => true));
  await startApp(page);
  for (const [title, author, lang, file] of novels) {
    const text = new TextDecoder().decode(corpusBook(file));
    const content = buildEpub({ title, author, lang, chapters: [{ title, text: text.slice(0, 60_000) }] });
    await importAndRead(page, { name: `${title}.epub`, content });
    await leaveBook(page);
  }
  await importAndRead(page, { name: 'war-and-peace.epub', content: corpusBook('books/war-and-peace.epub') });
  await leaveBook(page);
  for (const [i, [title, pages, words]] of diary.entries()) {
    await page.clock.setSystemTime(firstDay + i * day + 3_600_000);
    await openFromShelf(page, title);
    await read(page, pages, words);
    await leaveBook(page);
  }

  // The local service can't translate.
  await openSettings(page, 'translation');
  await page.getByTestId('settings-aiRefine').click();
  await expect(page.getByTestId('settings-aiRefine')).not.toBeChecked();
  await page.reload();
  await openFromShelf(page, 'Persuasion');
  await settle(page);
  await page.touchscreen.tap(220, 127);
  await expect(page.getByTestId('local-dict-translation')).toBeVisible();
  await take();
  await page.keyboard.press('Escape');
  await leaveBook(page);
  await take();
  await page.getByTestId('tab-learning').click();
  await expect(page.getByTestId('learning-chart-card')).toBeVisible();
  await take();

  // The app's own page would refuse the style.
  await page.goto('about:blank');
  await page.setViewportSize({ width: 1290, height: 896 });
  await page.setContent(`<style>
    body { display: flex; justify-content: space-between; margin: 0; padding: 25px; background: #dfe5ec }
    img { width: 390px; border-radius: 28px }
  </style>${pictures.map((picture) => `<img src="data:image/png;base64,${picture}">`).join('')}`);
  await page.screenshot({ path: 'docs/vuna.png' });
});
