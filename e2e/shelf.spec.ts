/*
 * Works the shelf by touch and keyboard: selecting, sorting, grouping and removing books, and
 * bringing in new ones from the picker or from another app. Tests about the shelf itself fill it
 * with numbered books through fillShelf and look at them through book and tiles; those about
 * importing build real files and go through chooseFile or importAndRead. Several tests change the
 * browser before the step they examine, by holding back code, breaking a string function or
 * raising a keyboard, so the order of those lines matters.
 */
import type { Page, Route } from '@playwright/test';
import { buildEpub } from '../src/data/import/build_epub.ts';
import { epubWith, packageDocument } from '../src/data/import/testing/test_archives.ts';
import { expect, startApp, test, top } from './testing/app.ts';
import { chooseFile, importAndRead, leaveBook, novel, tile } from './testing/reading_screen.ts';
import { fillShelf } from './testing/shelf.ts';
import { Finger, longPress, showKeyboard } from './testing/touch.ts';

test.use({ locale: 'en-US' });

const book = (page: Page, n: number) => top(page).getByTestId(`shelf-tile-imp_${n}`);
/**
 * Matches “-tile-” anywhere in the id, so that groups are found as well as books, in the order of
 * the page.
 */
const tiles = (page: Page) => top(page).locator('[data-testid*="-tile-"]');

/** As the app leaves what the system has opened in it. */
async function handOver(page: Page, files: Readonly<Record<string, string>>): Promise<void> {
  // Cache Storage belongs to the page's origin, so the writing is done inside the page. Adding the
  // index to the time keeps the keys apart and in the given order, even within one millisecond:
  // two files at 5000 get 5000 and 5001. The file's real name travels in a header.
  await page.evaluate(async (entries) => {
    const cache = await caches.open('vuna-handed-over');
    for (const [i, [name, text]] of entries.entries())
      await cache.put(
        `/handed-over/${Date.now() + i}`,
        new Response(text, { headers: { 'x-file-name': name, 'x-opened': 'true' } }),
      );
  }, Object.entries(files));
  // evaluate has waited for the last put, so the files are in place when the app starts again and
  // looks for them.
  await page.reload();
}

test('books are pinned, sorted and grouped, and Back or Escape ends a selection', async ({ page }) => {
  await startApp(page);
  await fillShelf(page, 4);
  // A swipe along the sorts sinks a little, and must not become a pull.
  const { y } = (await page.getByTestId('shelf-sort-title').boundingBox())!;
  // The finger goes 320 px to the left and 8 px down, so the sideways part has to win. That the
  // last sort is in view afterwards shows that the row has scrolled.
  await (await Finger.on(page)).drag({ x: 360, y: y + 15 }, { x: 40, y: y + 23 });
  await expect(page.getByTestId('shelf-sort-added')).toBeInViewport({ ratio: 0.9 });

  await longPress(book(page, 3));
  await expect(book(page, 3)).toHaveAttribute('aria-pressed', 'true');
  await expect(page.getByTestId('tab-read')).toBeHidden();
  // The tab is hidden during a selection; its return shows that Back has ended the selection and
  // not left the shelf.
  await page.goBack();
  await expect(page.getByTestId('tab-read')).toBeVisible();

  // Started from the keyboard, a selection must take the focus along, or the next key would go to
  // a button that has lost its meaning.
  await page.getByTestId('shelf-select').press('Enter');
  await expect(page.getByTestId('shelf-select-all')).toBeFocused();
  await page.keyboard.press('Escape');

  await page.getByTestId('shelf-select').tap();
  await expect(page.getByTestId('shelf-action-pin')).toBeDisabled();
  await book(page, 4).tap();
  await page.getByTestId('shelf-action-pin').tap();
  // Given a list, toContainText checks the order but lets further tiles pass; toHaveText, used
  // further down, fixes their number too.
  await expect(tiles(page)).toContainText(['Book 4', 'Book 1', 'Book 2', 'Book 3']);

  await page.getByTestId('shelf-select').tap();
  for (const n of [1, 3]) await book(page, n).tap();
  await expect(page.getByTestId('shelf-selected-count')).toHaveText('2 selected');
  await page.getByTestId('shelf-action-group').tap();
  await page.getByTestId('group-new').tap();
  await expect(page.getByTestId('group-name')).toBeFocused();
  // The blanks around the name must go, as the message with “Novels” shows, and the line break at
  // the end is the Enter key, which confirms without a button.
  await page.keyboard.type(' Novels \n');
  await expect(page.getByText('Moved to “Novels”')).toBeVisible();
  await page.getByTestId('shelf-sort-title').tap();
  // By title alone “Book 2” would stand before “Novels”, so a group comes ahead of single books
  // here. Book 4, though pinned before, follows Book 2: in this sort the title decides between
  // them.
  await expect(tiles(page)).toContainText(['Novels2 books', 'Book 2', 'Book 4']);
  await page.reload();
  await expect(tiles(page)).toContainText(['Novels', 'Book 2', 'Book 4']);
  // Books inside a group are counted too: 2 in “Novels” and 2 beside it.
  await expect(page.getByTestId('shelf-count')).toHaveText('4 books');

  await tiles(page).first().tap();
  await longPress(book(page, 3));
  await page.getByTestId('shelf-action-group').tap();
  await page.getByRole('button', { name: 'Remove from group' }).tap();
  // Exactly one tile may be left, since the open group had Books 1 and 3 and has just lost the
  // latter.
  await expect(tiles(page)).toHaveText([/Book 1/]);
  await page.getByTestId('group-more').tap();
  await page.getByRole('menuitem', { name: 'Rename' }).tap();
  await page.getByTestId('group-name').fill('Tales');
  await page.getByTestId('group-name-confirm').tap();
  await expect(page.getByRole('heading', { name: 'Tales' })).toBeVisible();
  await page.getByTestId('group-more').tap();
  await page.getByRole('menuitem', { name: 'Delete group' }).tap();
  await page.getByTestId('group-delete-confirm').tap();
  await expect(page.getByTestId('shelf-group')).toHaveCount(0);
  // Deleting a group must not delete what is in it: Book 1 is back among the others.
  await expect(tiles(page)).toContainText(['Book 1', 'Book 2', 'Book 3', 'Book 4']);
});

test('a long shelf shows its first books at once and the others on the way; it can be emptied', async ({ page }) => {
  await startApp(page);
  await fillShelf(page, 200);
  // count does not wait, so it sees the tiles as they are right after the filling: fewer than 100
  // for 200 books.
  expect(await tiles(page).count()).toBeLessThan(100);
  // Each round scrolls to the last tile there is so far, which brings on further ones. The short
  // inner limit of 100 ms ends a round quickly, and the next follows without a pause until book
  // 200 is in view.
  await expect(async () => {
    await tiles(page).last().scrollIntoViewIfNeeded();
    await expect(book(page, 200)).toBeInViewport({ timeout: 100 });
  }).toPass({ intervals: [0] });
  await longPress(book(page, 200));
  await expect(page.getByTestId('shelf-select-all')).toBeInViewport();
  // Must also take in books whose tiles are far out of view; the dialog's count of 200 proves it.
  await page.getByTestId('shelf-select-all').tap();
  await page.getByTestId('shelf-action-remove').tap();
  await expect(page.getByTestId('shelf-delete-dialog')).toContainText('200 imported books');
  await page.getByTestId('shelf-delete-confirm').tap();
  await page.getByRole('button', { name: 'Find a book', exact: true }).tap({ timeout: 30_000 });
  await expect(page.locator('[data-route="/find-books"]')).toBeVisible();
});

test('a book whose tile can’t be drawn leaves the shelf as it is, and can be removed', async ({ page }) => {
  // Stands for whatever a cover may throw one day.
  await page.addInitScript(() => {
    const { codePointAt } = String.prototype;
    // Only the string “1” throws, so one of the two books fails and the other is drawn as usual.
    // Outside strict mode “this” would be a String object, which never equals a plain string;
    // toString makes the comparison hold in both cases.
    String.prototype.codePointAt = function (this: string, at) {
      if (this.toString() === '1') throw new Error('This cover fails.');
      return codePointAt.call(this, at);
    };
  });
  await startApp(page);
  await fillShelf(page, 2);
  // The first pattern is anchored: nothing of a cover may stand before the title of Book 1, while
  // Book 2 may have its cover's text in front.
  await expect(tiles(page)).toHaveText([/^Book 1/, /Book 2/]);
  await longPress(book(page, 1));
  await expect(book(page, 1)).toHaveAttribute('aria-pressed', 'true');
  await page.getByTestId('shelf-action-remove').tap();
  await page.getByTestId('shelf-delete-confirm').tap();
  await expect(tiles(page)).toHaveText([/Book 2/]);
});

test('the same book from the picker and from another app stays one, with its place; a copy only when asked for', async ({
  page,
}) => {
  const file = { name: 'Story.txt', content: novel(3) };
  const text = page.getByTestId('reader-text');
  await startApp(page);
  await importAndRead(page, file);
  await page.touchscreen.tap(382, 800);
  // The place has to differ from the start of the book, or a forgotten place would look like a
  // kept one.
  await expect(text).not.toContainText('Paragraph 1.1 of');
  const place = (await text.textContent())!;
  await leaveBook(page);

  // Again.txt has the same text as Story.txt, so the book must be known by its content and not by
  // its file name. The second file is there to be refused.
  await handOver(page, { 'Again.txt': file.content, 'paper.pdf': '%PDF' });
  await expect(page.getByTestId('received-book-saved')).toContainText('Already in your library', { timeout: 20_000 });
  await expect(page.getByTestId('received-book-dialog')).toContainText('StoryUnknown authorEnglish · TXT');
  await page.getByTestId('received-book-read').tap();
  // The next file comes while the first one is being read.
  const refusal = /Could not import.*PDFs have a fixed layout.*paper\.pdf/;
  await expect(top(page)).toContainText(refusal, { timeout: 20_000 });
  await top(page).getByTestId('received-book-close').tap();
  await expect(text).toHaveText(place, { timeout: 20_000 });
  await leaveBook(page);

  await chooseFile(page, file);
  await page.getByTestId('import-continue').tap();
  await expect(text).toHaveText(place);
  await leaveBook(page);
  await expect(tile(page, 'Story')).toHaveCount(1);

  await chooseFile(page, file);
  await page.getByTestId('import-copy').tap();
  // A title of nothing but blanks must not be accepted: the form has to be still open after the
  // first confirm, or the second title could not be filled in.
  await page.getByLabel('Title', { exact: true }).fill(' ');
  await page.getByTestId('import-confirm').tap();
  await page.getByLabel('Title', { exact: true }).fill('Story, anew');
  await page.getByTestId('import-confirm').tap();
  // The copy opens at the beginning, so it has a place of its own and not that of the first book.
  await expect(text).toContainText('Paragraph 1.1 of');
  await leaveBook(page);
  await expect(tile(page, 'Story')).toContainText(['Story, anew', 'Story']);
});

test('a dialog whose code is late comes after an impatient second tap, and not after Cancel', async ({ page }) => {
  await startApp(page);
  await fillShelf(page, 1);
  // Collects the requests for the two dialogs' code without answering them, which leaves the app
  // waiting. “void” drops the number that push returns.
  const late: Route[] = [];
  await page.route(/confirm_imported_remove|group_dialog/, (route) => void late.push(route));
  // Waits until a held request with this word in its address exists, then lets it through. It must
  // follow the tap that asks for the code, for otherwise there is nothing to find and the poll
  // runs out.
  const arrive = async (file: string) => {
    const find = () => late.find((route) => route.request().url().includes(file));
    await expect.poll(find).toBeDefined();
    await find()!.continue();
  };

  await longPress(book(page, 1));
  await page.getByTestId('shelf-action-remove').tap();
  // The selection is cancelled while the code is still held back, so a dialog that opened on its
  // arrival would ask about a choice already given up.
  await page.getByTestId('shelf-select-cancel').tap();
  await arrive('remove');
  await longPress(book(page, 1));
  await expect(page.getByTestId('shelf-action-remove')).toBeEnabled();

  await page.getByTestId('shelf-action-group').tap();
  // force skips Playwright's own checks, which could hold the tap back while the button waits for
  // its code.
  await page.getByTestId('shelf-action-group').tap({ force: true });
  await arrive('group');
  await expect(page.getByTestId('group-new')).toBeVisible();
});

test('the import shows a language that is not on its list, and keeps a field in sight above the keyboard', async ({
  page,
}) => {
  await startApp(page);
  const content = buildEpub({ title: 'Cuore', author: '', lang: 'it', chapters: [{ title: 'I', text: 'Oggi.' }] });
  await chooseFile(page, { name: 'cuore.epub', content });
  await expect(page.getByTestId('import-language')).toHaveValue('it');
  await page.getByTestId('import-language').focus();
  await showKeyboard(page, 400);
  await expect(page.getByTestId('import-language')).toBeInViewport({ ratio: 0.9 });

  // Now the screen is low and the keyboard is up before the field gets the focus, the reverse of
  // the order above.
  await page.setViewportSize({ width: 844, height: 390 });
  await showKeyboard(page, 210);
  await page.getByLabel('Author', { exact: true }).focus();
  await expect(page.getByLabel('Author', { exact: true })).toBeInViewport({ ratio: 0.9 });
});

test('a see-through cover lies on white, so that its black letters show in the dark', async ({ page }) => {
  // Taken before the app is opened, from a page that is still empty: without its background the
  // picture is a see-through PNG.
  const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 60 }, omitBackground: true });
  const item = '<item href="cover.png" media-type="image/png" properties="cover-image"/>';
  // “$&” puts the matched text back, so the cover's entry lands right behind the opening tag of
  // the manifest.
  const content = epubWith({
    'OEBPS/book.opf': packageDocument.replace('<manifest>', `$&${item}`),
    'OEBPS/cover.png': picture,
  });
  await startApp(page);
  await chooseFile(page, { name: 'book.epub', content });
  // Reads the four values of the corner pixel. With nothing beneath the picture they would be 0,
  // 0, 0, 0; white beneath makes each of them 255.
  const color = (canvas: HTMLCanvasElement) => [...canvas.getContext('2d')!.getImageData(0, 0, 1, 1).data];
  expect(await page.getByTestId('import-cover').evaluate(color)).toEqual([255, 255, 255, 255]);
});
