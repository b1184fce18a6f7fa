/*
 * Brings a book into the app by a posted form, once offline and once from other web sites. The
 * first journey shares a text, reads and marks it, crashes the page, then looks for the same place
 * and marks in a new page of the same browser context, so each step builds on the one before. The
 * second posts from two made-up sites and checks that nothing reaches the shelf or stays in the
 * handover cache. Both wait for a controlling service worker before they post.
 */
import type { Page } from '@playwright/test';
import { expect, startApp } from '../testing/app.ts';
import { leaveBook, openFromShelf, showBars, tile } from '../testing/reading_screen.ts';
import { Finger } from '../testing/touch.ts';
import { selectWord, settle, swipeOn, tale, tapWord } from './in_the_book.ts';
import { inSettings, test } from './journey.ts';

test.use({ serviceWorkers: 'allow' });

/** As the system's share sheet does it, or any page: the app is opened with a posted form. */
async function share(page: Page, name: string, text: string, app = ''): Promise<void> {
  // `evaluate` hands a single value to the page, and the function can't see this module's
  // variables there, so the three strings travel as one tuple.
  await page.evaluate(
    ([name, text, app]) => {
      // The `files` of an input takes only a FileList, and a DataTransfer can build one in script.
      const shared = new DataTransfer();
      shared.items.add(new File([text], name));
      const form = document.body.appendChild(document.createElement('form'));
      Object.assign(form, { action: `${app}/receive-book`, method: 'post', enctype: 'multipart/form-data' });
      // Two fields are named `book`, the plain text first. The journey expects the file's name as
      // title, so the first entry must not be taken for the book.
      form.append(
        Object.assign(document.createElement('input'), { name: 'book', value: 'No file' }),
        Object.assign(document.createElement('input'), { type: 'file', name: 'book', files: shared.files }),
      );
      form.submit();
    },
    [name, text, app] as const,
  );
}

/** Ends the app's process, which gets no chance to put anything away. */
async function kill(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  // Listening starts before the crash is sent, or the event could pass unheard. The command itself
  // isn't awaited, and its rejection is swallowed, because the page that would answer is gone.
  const dead = page.waitForEvent('crash');
  session.send('Page.crash').catch(() => {});
  await dead;
}

inSettings('en-dark', () => {
  test('a book from another app is read without a network, and its place and marks outlive the death of the app', async ({
    traveller,
    context,
  }) => {
    const { see, tap, look, tr } = traveller;
    // Reassigned after the crash, while `see`, `tap` and `look` follow the page that the traveller
    // last took up.
    let { page } = traveller;
    await startApp(page);
    // Once the network is off, only the service worker can answer the post, so it must control the
    // page first.
    await page.waitForFunction(() => navigator.serviceWorker.controller !== null);
    await context.setOffline(true);
    await share(page, 'The Nightingale.txt', tale('the_nightingale'));
    const title = page.getByLabel(tr('书名', 'Title'), { exact: true });
    await expect(title).toHaveValue('The Nightingale', { timeout: 20_000 });
    await look('received');
    await tap('import-confirm');
    await swipeOn(page);

    await tapWord(page, 250);
    await expect(see('local-dict-translation')).toBeVisible();
    await expect(see('ai-polish-body')).toContainText(tr('网络不可用', 'Network unavailable'));
    await look('word');
    await page.goBack();

    const toast = page.getByTestId('auto-page-toast');
    await selectWord(page, 330);
    await look('selection');
    await tap('selection-excerpt');
    await expect(toast).toContainText(tr('已保存摘录', 'Excerpt saved'));
    await selectWord(page, 480);
    await tap('selection-note');
    await page.getByTestId('reader-note-body').fill('Read this again, 再读一遍');
    await look('note');
    await tap('reader-note-save');
    await expect(toast).toHaveText(tr('已保存笔记', 'Note saved'));
    await expect(page.getByTestId('reader-note-sheet')).toHaveCount(0);
    await settle(page);
    await (await Finger.on(page)).drag({ x: 180, y: 250 }, { x: 180, y: 410 });
    await expect(see('reader-bookmark-ribbon')).toBeVisible();
    await expect(toast).toHaveText(tr('已添加书签', 'Bookmark added'));
    await look('marks');
    const place = (await see('reader-text').textContent())!;

    await kill(page);
    page = await context.newPage();
    // Without this, `see`, `tap` and `look` would go on asking the crashed page.
    await traveller.takeUp(page);
    await page.goto('/');
    // Wants some progress: 3% and 10% match, 0% doesn't.
    await expect(tile(page, 'The Nightingale')).toContainText(/[1-9]\d*%/);
    await expect(tile(page, 'Vuna').locator('canvas')).toBeVisible();
    await look('shelf');
    await openFromShelf(page, 'The Nightingale');
    await expect(see('reader-text')).toHaveText(place);
    await expect(see('reader-bookmark-ribbon')).toBeVisible();
    await settle(page);
    await showBars(page);
    await tap('chrome-notes');
    await expect(see(/^notes-sentence-/)).toHaveCount(1);
    await look('excerpts');
    // The capsule's test id contains its label, so `tr` has to choose the id itself.
    await tap(tr('capsule-笔记', 'capsule-Notes'));
    await expect(see(/^notes-personal-/)).toContainText(['Read this again, 再读一遍']);
    await look('notes');
    await page.getByRole('button', { name: tr('回到原文', 'Go to text') }).tap();
    await settle(page);
    await leaveBook(page);
    await tap('tab-me', 'me-notes');
    await expect(page.locator('[data-route]').last()).toContainText('The Nightingale');
    await look('all-notes');
  });
});

test('a web site brings no book into the library, and what the reader declines is gone', async ({
  page,
  context,
  baseURL,
}) => {
  await startApp(page);
  await page.waitForFunction(() => navigator.serviceWorker.controller !== null);
  const sendFrom = async (site: string, headers: Record<string, string>) => {
    // The route answers for the site, so no real host is reached. Under `no-referrer` the posted
    // form carries the origin `null` and no referrer, so the request doesn't tell which site it
    // came from.
    await context.route(site, (route) => route.fulfill({ contentType: 'text/html', headers, body: 'A web site' }));
    await page.goto(site);
    await share(page, 'Bait.txt', 'Once upon a time.', baseURL);
  };
  const waiting = () =>
    page.evaluate(async () => (await (await caches.open('vuna-handed-over')).keys()).map(({ url }) => url));

  await sendFrom('http://hidden.example/', { 'referrer-policy': 'no-referrer' });
  await expect(page.getByTestId('import-dialog')).toBeVisible({ timeout: 20_000 });
  await page.goBack();
  await expect(page.getByTestId('received-book-dialog')).toHaveCount(0);
  // Polled, since the cache entry may go a little later than the dialog.
  await expect.poll(waiting).toEqual([]);
  await expect(tile(page, 'Vuna')).toBeVisible();
  await expect(tile(page, 'Bait')).toHaveCount(0);

  // This time the browser names the sending site, and the app is expected on its shelf without a
  // question.
  await sendFrom('http://open.example/', {});
  await expect(tile(page, 'Vuna')).toBeVisible({ timeout: 20_000 });
  expect(await waiting()).toEqual([]);
});
