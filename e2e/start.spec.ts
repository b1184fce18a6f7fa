/*
 * Covers what happens from the first load to the home screen: consent before any traffic, language
 * and appearance kept between starts, browsers that lack something or refuse to store, windows
 * that compete for the data, advice to install, and the size of the first script. Tests that look
 * at the consent card open the start page themselves, while others pass it with startApp. Where a
 * browser has to behave differently, addInitScript changes it ahead of the app's code, and does so
 * again at each reload.
 */
import type { Page } from '@playwright/test';
import { expect, openSettings, startApp, test } from './testing/app.ts';
import { firstScreenScript } from './testing/first_screen.ts';
import { importAndRead, leaveBook } from './testing/reading_screen.ts';

test('before consent nothing goes online but a legal page that the reader opens', async ({
  page,
  baseURL,
  serviceRequests,
}) => {
  const outside: string[] = [];
  page.on('request', (request) => {
    // The slash belongs to the comparison: without it, port 80801 would pass for port 8080, as its
    // address begins with the same characters.
    if (!request.url().startsWith(`${baseURL}/`)) outside.push(request.url());
  });
  await page.goto('/');
  await page.getByTestId('privacy-decline').click();
  await expect(page.getByTestId('offline-reading')).toContainText('Nothing goes online');
  await page.getByTestId('offline-review').click();
  // A request that comes late would be missed if the lists were read before the network is quiet.
  await page.waitForLoadState('networkidle');
  expect([await serviceRequests(), outside]).toEqual([[], []]);

  await page.getByTestId('privacy-terms').click();
  await expect(page.frameLocator('iframe').getByText('Import only books')).toBeVisible();
  // Runs inside the frame and reaches for the page around it. The SecurityError expected below
  // shows that the browser treats the legal text as foreign, so it can't touch the app.
  const reachesApp = page
    .frameLocator('iframe')
    .locator('html')
    .evaluate(() => top!.document.title);
  await expect(reachesApp).rejects.toThrow('SecurityError');
  await page.goBack();
  await expect(page.getByTestId('legal-page')).toBeHidden();
  await expect(page.getByTestId('privacy-card')).toBeVisible();
  // As a set, since the same page may be fetched more than once; any other request would still
  // fail the check.
  expect(new Set(await serviceRequests())).toEqual(new Set(['GET /legal/terms']));
});

test('declining is asked again at the next start, accepting is not', async ({ page }) => {
  await page.goto('/');
  await page.getByTestId('privacy-decline').click();
  // This is the next start after the refusal, and it ends with consent given; the reload after it
  // is the one that may no longer ask.
  await startApp(page);
  await page.reload();
  await expect(page.getByTestId('home-shell')).toBeVisible();
  await expect(page.getByTestId('privacy-card')).toHaveCount(0);
});

test('the interface language changes at once and stays', async ({ page }) => {
  await startApp(page);
  await openSettings(page, 'interface-language');
  await page.getByTestId('app-language-chinese').click();
  // The name of the row and the chosen language run together, because the whole text of the row is
  // compared.
  await expect(page.getByTestId('settings-interface-language')).toHaveText('界面语言简体中文');
  await expect(page.getByTestId('tab-read')).toHaveText('阅读');
  await page.reload();
  await expect(page.getByTestId('tab-read')).toHaveText('阅读');
  await expect(page.locator('html')).toHaveAttribute('lang', 'zh-Hans');
});

/**
 * Writes a preference past the app, as JSON text under its key. The app must have run on this page
 * before, for its database and the “preferences” store have to exist. A running app is not told of
 * the change, so callers reload afterwards.
 */
async function storePreference(page: Page, key: string, value: object): Promise<void> {
  await page.evaluate(
    async ([name, text]) => {
      const database = await new Promise<IDBDatabase>((resolve) => {
        // Without a version number, open takes the database at the version it has and so starts no
        // upgrade.
        const opening = indexedDB.open('vuna');
        opening.onsuccess = () => resolve(opening.result);
      });
      const writing = database.transaction('preferences', 'readwrite');
      writing.objectStore('preferences').put(text, name);
      // A finished put is not yet a finished transaction; the caller's reload could still undo the
      // writing before this event.
      await new Promise((resolve) => (writing.oncomplete = resolve));
    },
    [key, JSON.stringify(value)] as const,
  );
}

test('an older acceptance says that the agreements have changed', async ({ page }) => {
  await page.goto('/');
  // Someone who has accepted nothing yet sees the card without the note about changes.
  await expect(page.getByTestId('privacy-updated')).toHaveCount(0);
  await storePreference(page, 'vuna.privacy_consent.v1', { privacy: '2025-01-01', terms: '2026-11-09' });
  await page.reload();
  await expect(page.getByTestId('privacy-updated')).toBeVisible();
});

test('the reader’s choice of light or dark outranks the device’s', async ({ page }) => {
  await startApp(page);
  await storePreference(page, 'vuna.app_settings.v1', { appearance: 'dark' });
  await page.reload();
  await expect(page.getByTestId('home-shell')).toHaveCSS('background-color', 'rgb(18, 20, 22)');

  // The next start is dark before its stores have opened.
  await page.addInitScript(() => (navigator.storage.getDirectory = () => new Promise(() => {})));
  // getDirectory now returns a promise that never settles, so the files stay out of reach. That is
  // why the colour is looked for on the root element and not on the home shell.
  await page.reload();
  await expect(page.locator('html')).toHaveCSS('background-color', 'rgb(18, 20, 22)');

  // And before its code has come.
  await page.route('**/*.js', (route) => route.abort());
  await page.reload();
  // With the script files refused, the choice has to take effect through the page itself.
  await expect(page.locator('html')).toHaveCSS('color-scheme', 'dark');
});

// Each row holds the end of the test's title, the address, the sentence expected there, and a
// function that takes something from the browser; at the plain address it takes nothing.
for (const [where, address, remedy, lack] of [
  [
    'at a plain http address',
    'http://vuna.test/',
    '请用 https 开头的地址打开 Vuna。Please open Vuna at an address that begins with https.',
    () => {},
  ],
  [
    'in a browser that is too old',
    '/',
    '浏览器版本太旧，请更新浏览器或手机系统。This browser is too old for Vuna: please update it or your phone.',
    () => Reflect.deleteProperty(Array.prototype, 'toSorted'),
  ],
] as const) {
  test(`${where} nothing starts, and a sentence says what to do`, async ({ page, baseURL }) => {
    // Answers for the plain http host with the app's own files, fetched from baseURL under the
    // same path. The browser still sees an insecure address, and the host need not exist.
    await page.route('http://vuna.test/**', async (route) => {
      const url = baseURL + new URL(route.request().url()).pathname;
      await route.fulfill({ response: await route.fetch({ url }) });
    });
    await page.addInitScript(lack);
    await page.goto(address, { waitUntil: 'networkidle' });
    // The whole text of the body is compared, so no part of the app may show beside the sentence.
    await expect(page.locator('body')).toHaveText(remedy);
    // Its script and its style need their hashes in docs/shipping.md; the browser's console names new ones.
    await expect(page.locator('main')).toHaveCSS('text-align', 'center');
  });
}

test('an older window that holds on to the data is named, and closing it lets the app start', async ({
  page,
  context,
}) => {
  const older = await context.newPage();
  // A page of the same origin shares the app's databases, but this one doesn't start the app.
  await older.goto('/e2e/pages/storage.html');
  await older.evaluate(async () => {
    // Opens the database at the lowest version. The app needs a higher one, and the browser holds
    // that upgrade back as long as this connection is open.
    const opening = indexedDB.open('vuna', 1);
    // Hung on the window, so that garbage collection can't close the connection before the test
    // does.
    Object.assign(window, { opening });
    await new Promise((resolve) => (opening.onsuccess = resolve));
  });
  await page.goto('/');
  await expect(page.getByTestId('older-window')).toBeVisible();
  await older.close();
  await expect(page.getByTestId('privacy-card')).toBeVisible();
});

test('one window has the data; another one can take it over', async ({ page, context }) => {
  await startApp(page);
  const second = await context.newPage();
  await second.goto('/');
  await expect(second.getByTestId('second-tab')).toContainText('Vuna is open in another window');
  await second.getByTestId('second-tab-take').click();
  await expect(second.getByTestId('home-shell')).toBeVisible();
  // The first window must notice the loss by itself and put its home screen away, so that two
  // windows never work on the data together. Taking it back then shows that neither side is shut
  // out for good.
  await expect(page.getByTestId('second-tab')).toBeVisible();
  await expect(page.getByTestId('home-shell')).toHaveCount(0);
  await page.getByTestId('second-tab-take').click();
  await expect(page.getByTestId('home-shell')).toBeVisible();
  await expect(second.getByTestId('second-tab')).toBeVisible();
});

for (const [what, refuse] of [
  [
    'anything',
    () => {
      // Throws at once, as localStorage and indexedDB.open may do when denied; refuseLater serves
      // the calls that return a promise and so report a refusal by rejecting.
      const refuse = () => {
        throw new DOMException('Denied', 'SecurityError');
      };
      const refuseLater = async () => refuse();
      // localStorage is a getter without a setter, so it can't be replaced by assignment like the
      // others.
      Object.defineProperty(window, 'localStorage', { get: refuse });
      Object.assign(window, { BroadcastChannel: refuse });
      Object.assign(indexedDB, { open: refuse });
      Object.assign(navigator.storage, { getDirectory: refuseLater });
      Object.assign(navigator.locks, { request: refuseLater });
      Object.assign(caches, { open: refuseLater });
    },
  ],
  ['files', () => (navigator.storage.getDirectory = () => Promise.reject(new DOMException('Denied', 'SecurityError')))],
] as const) {
  test(`where the browser refuses to store ${what}, the app works and says so`, async ({ page }) => {
    await page.addInitScript(refuse);
    await page.goto('/');
    await expect(page.getByTestId('storage-notice')).toContainText("doesn't let Vuna save");
    await page.getByTestId('privacy-accept').click();
    // Sought inside the home shell, so that the notice seen before consent can't pass for this
    // one.
    await expect(page.getByTestId('home-shell').getByTestId('storage-notice')).toBeVisible();
  });
}

test('a tab on an iPhone sends to the Home Screen, where books stay, until the reader puts that away', async ({
  page,
}) => {
  await page.addInitScript(() => {
    // Safari on iOS has this property, and false means a tab rather than an app on the Home
    // Screen. With persist refusing as well, nothing promises that stored books will stay.
    Object.assign(navigator, { standalone: false });
    navigator.storage.persist = async () => false;
  });
  await startApp(page);
  const notice = page.getByTestId('install-notice');
  await expect(notice).toContainText('Add Vuna to the Home Screen first');
  await notice.getByRole('button', { name: 'Close notice' }).click();
  await expect(notice).toHaveCount(0);
  await page.reload();
  // The shelf has to be there first: on a page that is still loading, the missing notice would
  // prove nothing.
  await expect(page.getByTestId('shelf-tile-imp_vuna_user_guide')).toBeVisible();
  await expect(notice).toHaveCount(0);
});

test('where a full disk may cost the books, whoever has some is told to install the app, until it is installed', async ({
  page,
}) => {
  await page.addInitScript(() => {
    // persist refuses until the app counts as installed. This listener is added before the app's
    // own code runs, so the flag is already true when the app hears of the event and asks again.
    let isInstalled = false;
    addEventListener('appinstalled', () => (isInstalled = true));
    navigator.storage.persist = async () => isInstalled;
  });
  await startApp(page);
  const notice = page.getByTestId('install-notice');
  await expect(page.getByTestId('shelf-tile-imp_vuna_user_guide')).toBeVisible();
  // The user guide is on the shelf already but is not the reader's own book, so there is nothing
  // to warn about yet.
  await expect(notice).toHaveCount(0);
  await importAndRead(page, { name: 'Own.txt', content: 'A book of my own.' });
  await leaveBook(page);
  await expect(notice).toContainText('Install Vuna from its menu');
  // Sent by hand in place of a real installation; the notice has to go without a reload.
  await page.evaluate(() => dispatchEvent(new Event('appinstalled')));
  await expect(notice).toHaveCount(0);
});

test('the first screen needs at most 145 KB of JavaScript and no text library', async ({ page }) => {
  await startApp(page);
  const { size, modules } = await firstScreenScript(page);
  expect(modules).toEqual([]);
  // The lower bound guards the measuring itself: if the script were missed, a size of 0 would pass
  // the upper one.
  expect(size).toBeGreaterThan(50_000);
  expect(size).toBeLessThan(145_000);
});
