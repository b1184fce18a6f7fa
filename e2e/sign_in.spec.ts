/*
 * Leads guests into accounts by code and by password, and checks what becomes of their books,
 * notes and secrets on the way. A test opens the sign-in page with openSignIn, passes through one
 * of the methods, and reads the outcome through expectSignedIn on the “me” tab. Other devices are
 * signed in straight at the service, without a page. Lost, failing or altered replies are made
 * with routes, which must be in place before the call they concern.
 */
import type { Page, Route } from '@playwright/test';
import { localSmsCode } from '../service/attempts.ts';
import { fetchDevices } from '../src/data/session/account_calls.ts';
import { enterCode, newPhone, openSignIn, password, signInElsewhere } from './testing/accounts.ts';
import { expect, openSettings, startApp, storedTexts, test } from './testing/app.ts';
import { leaveBook, startReading, tile } from './testing/reading_screen.ts';
import { Finger } from './testing/touch.ts';

test.use({ locale: 'en-US' });

/**
 * Judges by the account entry, which reads “Sign in” as long as there is no account; entry.not
 * turns the same check round. It first waits for the sign-in page to go, and it leaves the “me”
 * tab open, where callers go on to look at notes and statistics.
 */
async function expectSignedIn(page: Page, signedIn: boolean): Promise<void> {
  await expect(page.getByTestId('login-page')).toHaveCount(0);
  await page.getByTestId('tab-me').click();
  const entry = expect(page.getByTestId('me-account-entry'));
  await (signedIn ? entry.not : entry).toContainText('Sign in');
}

test('a guest signs up with a pasted number and code, and stays signed in after a reload', async ({ page }) => {
  const phone = newPhone();
  await startApp(page);
  await openSignIn(page);
  await page.getByTestId('login-phone-sms').click();
  // Written the way numbers are often copied: 13800000000 becomes “+86 138 0000-0000”. The field
  // has to strip the prefix, the blanks and the hyphen.
  await page.getByTestId('phone-field').fill(`+86 ${phone.slice(0, 3)} ${phone.slice(3, 7)}-${phone.slice(7)}`);
  await expect(page.getByTestId('phone-field')).toHaveValue(phone);
  // Pressed without consent, this brings up the agreement first. Reading the privacy text and
  // going back must leave that question open, and confirming it sends the code without a second
  // press.
  await page.getByTestId('sms-send').click();
  await page.getByTestId('login-agreement-body').getByText('Privacy Policy').click();
  await page.getByTestId('legal-page').getByTestId('page-back').click();
  await page.getByTestId('login-agreement-confirm').click();
  await expect(page.getByTestId('sms-send')).toHaveText(/Resend in \d\ds/);

  const code = page.getByTestId('sms-code-field');
  await expect(code).toBeFocused();
  await code.fill('000000');
  await code.press('Enter');
  await expect(page.getByTestId('server-error')).toHaveText('The verification code is incorrect or has expired.');
  // The blank after the third digit must not count. The same field is used again after the
  // refusal, so one wrong code may not end the attempt.
  await code.fill(`${localSmsCode.slice(0, 3)} ${localSmsCode.slice(3)}`);
  await code.press('Enter');
  await expectSignedIn(page, true);
  await page.reload();
  await expectSignedIn(page, true);
});

test('a guest’s book, words and notes are the new account’s, and nobody else’s until it signs in again', async ({
  page,
}) => {
  const phone = newPhone();
  // 60 copies of the sentence fill the page with one long word, so that the tap and the long press
  // below both land on text.
  await startReading(page, 'The understandings understandings understandings. '.repeat(60));
  await page.touchscreen.tap(195, 600);
  await expect(page.getByTestId('ai-polish-body')).toHaveAttribute('data-state', 'done');
  // A card that closes while its only meaning is still coming keeps no word.
  await expect(page.getByTestId('local-dict-translation')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByTestId('chrome-edge-handle')).toBeVisible();
  const finger = await Finger.on(page);
  // The finger stays down until the menu is there; lifted at once, it would count as a tap.
  await finger.touch('touchStart', [{ x: 195, y: 300 }]);
  await expect(page.getByTestId('selection-menu')).toBeVisible();
  await finger.touch('touchEnd');
  await page.getByTestId('selection-note').tap();
  await page.getByTestId('reader-note-body').fill('A first thought');
  await page.getByTestId('reader-note-save').tap();
  await expect(page.getByTestId('reader-note-sheet')).toHaveCount(0);
  await leaveBook(page);
  await openSignIn(page);
  await page.getByTestId('guest-login-prompt-bind').click();
  await enterCode(page, phone);
  await expectSignedIn(page, true);

  await openSettings(page, 'logout');
  await page.getByTestId('logout-confirm-ok').click();
  await expect(page.getByTestId('tab-read')).toHaveAttribute('aria-current', 'page');
  await expectSignedIn(page, false);
  // The guest after the sign-out must start with nothing: the note has gone with the account.
  await expect(page.getByTestId('me-notes')).toContainText('Total: 0');
  await page.reload();
  await openSignIn(page);
  await enterCode(page, phone);
  // The number has an account by now, so this sign-in switches to it, where the first one turned
  // the guest into a new account.
  await page.getByTestId('account-switch-confirm').click();
  await expectSignedIn(page, true);
  await expect(page.getByTestId('me-notes')).toContainText('Total: 1');
  await page.getByTestId('me-translation-stats').click();
  await expect(page.getByText('Translations: 1 (this device)')).toBeVisible();
  await page.getByTestId('tab-read').click();
  await expect(tile(page, 'A Long Story')).toBeVisible();
});

test('a password leads into an account at its device limit, and no secret is left to read', async ({ page }) => {
  const phone = newPhone();
  // With the laptop below, these fill the account's three places, so the browser can come in only
  // if one of them goes. They sign in one after the other, which gives the list at the end its
  // order.
  for (const name of ['Old phone', 'Tablet']) await signInElsewhere(phone, name);
  const laptop = await signInElsewhere(phone, 'Laptop');
  const seen: string[] = [];
  // Listens from before the start, so that messages and addresses of the whole visit are searched
  // at the end.
  page.on('console', (message) => seen.push(message.text())).on('request', (request) => seen.push(request.url()));

  await startApp(page);
  await openSignIn(page);
  await page.getByTestId('login-consent-label').click();
  await page.getByTestId('other-login-methods').click();
  await page.getByTestId('other-method-password').click();
  await page.getByTestId('password-phone-field').fill(phone);
  await page.getByTestId('password-field').fill(password);
  await page.getByTestId('submit-button').click();
  await page.getByTestId('account-switch-confirm').click();
  await expect(page.getByTestId('device-selection-confirm')).toBeDisabled();
  await page.getByText('Old phone').click();
  await page.getByTestId('device-selection-confirm').click();
  await expectSignedIn(page, true);

  // Asked with the laptop's session, so the answer is the service's own view: “Old phone” has made
  // room for the browser, and the laptop is still signed in.
  const { devices } = await fetchDevices(laptop);
  expect(devices.map(({ name }) => name)).toEqual(['Tablet', 'Laptop', expect.stringContaining('Chrome')]);
  expect(`${await storedTexts(page)}${seen.join('\n')}`).not.toMatch(new RegExp(`${password}|vna_[\\w-]{43}`));
});

test('when the last reply is lost, Back still leaves, and the next visit finishes the sign-in', async ({ page }) => {
  // The service receives the request and carries it out before the page is told that it failed. A
  // plain abort would leave the service without any sign-in to finish. As the route holds for one
  // call, the later retry gets its reply.
  const loseReply = (route: Route) => route.fetch().then(() => route.abort());
  await page.route('**/auth/complete', loseReply, { times: 1 });
  await startApp(page);
  await openSignIn(page);
  await enterCode(page, newPhone());
  await expect(page.getByTestId('login-status-unknown')).toBeVisible();
  await page.goBack();
  await expectSignedIn(page, false);

  await openSignIn(page);
  // No code is entered again: the sign-in that was left open is taken up where its reply got lost.
  await page.getByTestId('login-retry-status').click();
  await expectSignedIn(page, true);
});

test('a low screen shows the mark, the trouble and the buttons; the lowest at least the trouble', async ({ page }) => {
  // Without this reply the page has trouble to report, which takes up room on the low screens
  // below.
  await page.route('**/auth/capabilities?*', (route) => route.abort());
  await startApp(page);
  // A ratio of 1 asks for the whole element, so one that is cut off at the edge fails.
  const expectInSight = (...keys: string[]) =>
    Promise.all(keys.map((key) => expect(page.getByTestId(key)).toBeInViewport({ ratio: 1 })));
  await page.setViewportSize({ width: 320, height: 568 });
  await openSignIn(page);
  await expectInSight('login-brand', 'server-error', 'login-phone-sms', 'login-consent');
  await page.setViewportSize({ width: 844, height: 390 });
  // The mark is not asked for here: at a height of 390 px it may give way to the trouble and the
  // buttons.
  await expectInSight('server-error', 'login-phone-sms', 'login-consent');
});

test('newer agreements are asked for on the way, and bring no native method into a browser', async ({ page }) => {
  // Fetches the real reply and changes nothing but the version of the terms; both levels are
  // spread, so the other fields keep their values.
  await page.route('**/auth/capabilities?*', async (route) => {
    const reply = await (await route.fetch()).json();
    await route.fulfill({ json: { ...reply, data: { ...reply.data, terms_version: '2027-01-05' } } });
  });
  await startApp(page);
  await openSignIn(page);
  await page.getByTestId('login-consent').check();
  await page.getByTestId('login-phone-sms').click();
  await page.getByTestId('phone-field').fill(newPhone());
  await page.getByTestId('sms-send').click();
  await page.getByTestId('policy-update-decline').click();
  // Declining must be no dead end: sending again has to bring the question back, and without an
  // error.
  await page.getByTestId('sms-send').click();
  await expect(page.getByTestId('server-error')).toHaveCount(0);
  // last picks the newer question in case the declined one has not yet left the page.
  await page.getByTestId('policy-update-accept').last().click();
  await expect(page.getByTestId('sms-send')).toContainText('Resend');

  await page.goBack();
  await expect(page.getByTestId('login-phone-sms')).toBeVisible();
  await expect(page.getByTestId('login-wechat')).toHaveCount(0);
});
