/*
 * Takes the account pages through two independent tests, each with a phone number of its own. In
 * the first, one guest account grows step by step and each step works on what the step before it
 * left, so the order is fixed: number, nickname, password, changed password, changed number. The
 * second signs the number in on another device before the app starts, ends that device's session
 * from the page, and then uses the same session to prove that it is over. Both lose a reply on
 * purpose, to see what the page does while it can't know the result.
 */
import type { Page, Route } from '@playwright/test';
import { fetchDevices } from '../src/data/session/account_calls.ts';
import {
  enterCode,
  loseReply,
  newPhone,
  openAccount,
  openSignIn,
  password,
  pasteCode,
  signInElsewhere,
  spaced,
} from './testing/accounts.ts';
import { expect, startApp, test } from './testing/app.ts';
import { showKeyboard } from './testing/touch.ts';

test.use({ locale: 'en-US' });

/**
 * Works by focus alone once the code is in: Enter has to carry it from the code to the first
 * password field, and again to the second. The same text is typed into both. A changed focus order
 * would put the text into the wrong field.
 */
async function savePassword(page: Page, text: string): Promise<void> {
  await pasteCode(page, 'security-send-current', 'security-current-code');
  for (const keys of [text, text]) {
    await page.keyboard.press('Enter');
    await page.keyboard.type(keys);
  }
  await page.getByTestId('security-password-save').click();
}

test('a guest makes an account, and gives it a name, a password and another number', async ({ page }) => {
  await startApp(page);
  await openAccount(page);
  await page.getByTestId('bind-entry').click();
  await enterCode(page, newPhone());
  await expect(page.getByTestId('account-security-page')).toHaveCount(0);
  await page.getByTestId('settings-account').click();

  await page.getByTestId('account-nickname').click();
  await page.getByTestId('nickname-field').fill(' Lin 📚 ');
  // The counter leaves out the outer spaces and takes the emoji as one: L, i, n, a space and 📚
  // make 5, though the filled text has 8 UTF-16 units.
  await expect(page.getByTestId('nickname-page')).toContainText('5/24');
  await page.keyboard.press('Enter');
  await expect(page.getByTestId('account-nickname')).toContainText('Lin 📚');

  await page.getByTestId('identity-set-password').click();
  await savePassword(page, password);
  await expect(page.getByTestId('security-password-page')).toHaveCount(0);
  await page.getByTestId('change-password-entry').click();
  // Has to be set up before saving, so that the reply to this very change is lost. The page can't
  // tell whether the new password holds, so it reports a pending result and blocks a second save.
  await loseReply(page, 'password/change');
  await savePassword(page, 'chapter9');
  await expect(page.getByTestId('security-form-error')).toContainText('The result is pending');
  await expect(page.getByTestId('security-password-save')).toBeDisabled();
  await page.goBack();
  await expect(page.getByTestId('security-password-page')).toHaveCount(0);

  const phone = newPhone();
  await page.getByRole('button', { name: 'Phone number' }).click();
  await showKeyboard(page, 336);
  await pasteCode(page, 'security-send-current', 'security-current-code');
  await page.getByTestId('security-new-phone').fill(spaced(phone));
  await pasteCode(page, 'security-send-new', 'security-new-code');
  // The locator is strict, so this also proves that just one field asks for a one-time code by
  // now, although two codes were pasted.
  await expect(page.locator('[autocomplete=one-time-code]')).toBeFocused();
  await page.getByTestId('security-phone-save').click();
  await expect(page.getByTestId('phone-binding-page')).toHaveCount(0);
  await expect(page.getByTestId('identity-bind-phone')).toContainText(phone.slice(-4));
  await page.getByRole('button', { name: 'Phone number' }).click();
  await expect(page.getByTestId('security-phone-hint')).toContainText('You can change it again on');
  await expect(page.getByTestId('security-new-phone')).not.toBeEditable();
});

test('another device is signed out with the password; Back waits for the reply, and a lost one is asked for again', async ({
  page,
}) => {
  const phone = newPhone();
  const tablet = await signInElsewhere(phone, 'Tablet');
  await startApp(page);
  await openSignIn(page);
  await enterCode(page, phone);
  await page.getByTestId('account-switch-confirm').click();
  await openAccount(page);
  await page.getByTestId('login-devices-entry').click();
  await page.getByRole('group', { name: 'Tablet' }).getByRole('button').click();
  await page.getByTestId('device-sign-out-confirm-ok').click();

  // A password field would be offered the browser's saved password.
  const field = page.getByTestId('identity-password');
  await expect(field).toHaveAttribute('type', 'text');
  // With a plain text type, this style is what hides the letters.
  await expect(field).toHaveCSS('-webkit-text-security', 'disc');
  await page.setViewportSize({ width: 390, height: 664 });
  await field.tap();
  await showKeyboard(page, 290);
  await expect(field).toBeInViewport({ ratio: 1 });
  await field.fill(password);
  // The order matters: fetch lets the service carry out the sign-out, Back is pressed while the
  // page still waits, and only then does the reply get lost. The retry button can be pressed
  // afterwards only if Back did not leave the page.
  const backWhileOut = async (route: Route) => {
    await route.fetch();
    await page.getByTestId('login-devices-page').getByTestId('page-back').click();
    await route.abort();
  };
  // Once only, so the retry gets through to the service.
  await page.route('**/me/devices/*', backWhileOut, { times: 1 });
  await field.press('Enter');
  await page.getByTestId('device-retry-pending').click();
  // A list of one pattern also demands exactly one group, so the tablet's row must be gone.
  await expect(page.getByTestId('login-devices-page').getByRole('group')).toHaveText([/This device/]);
  // A missing row would not prove the sign-out; the refusal of the tablet's own session does.
  await expect(fetchDevices(tablet)).rejects.toMatchObject({ code: 40101 });
});
