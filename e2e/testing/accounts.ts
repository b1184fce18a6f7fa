import { randomInt } from 'node:crypto';
import type { Page } from '@playwright/test';
import { localSmsCode } from '../../service/attempts.ts';
import { setFirstPassword } from '../../src/data/session/password_calls.ts';
import { SessionManager } from '../../src/data/session/session_manager.ts';
import { IdentityCoordinator } from '../../src/data/sign_in/identity_coordinator.ts';
import { LoginCoordinator } from '../../src/data/sign_in/login_coordinator.ts';
import { FakeDevice } from '../../src/platform/testing/fake_device.ts';
import { expect, test } from './app.ts';

export const password = 'read4ever';

/** Eleven digits that no other test has: they all share one service. */
export const newPhone = () => `139${randomInt(10_000_000, 100_000_000)}`;

/** From any tab to the sign-in page of a guest without records. */
export async function openSignIn(page: Page): Promise<void> {
  await page.getByTestId('tab-me').click();
  await page.getByTestId('me-account-entry').click();
}

/** From the sign-in page's home view to the tap on "Sign in". */
export async function enterCode(page: Page, phone: string): Promise<void> {
  await page.getByTestId('login-consent').check();
  await page.getByTestId('login-phone-sms').click();
  await page.getByTestId('phone-field').fill(phone);
  await page.getByTestId('sms-send').click();
  await expect(page.getByTestId('sms-send')).toContainText(/\d/);
  await page.getByTestId('sms-code-field').fill(localSmsCode);
  await page.getByTestId('sms-login').click();
}

/** Makes an account of the guest, and ends on the Me tab. Gives its number. */
export async function signUp(page: Page, phone = newPhone()): Promise<string> {
  await openSignIn(page);
  await enterCode(page, phone);
  await expect(page.getByTestId('login-page')).toHaveCount(0);
  return phone;
}

/** Signs in on a device without a screen. The first one makes the account, and gives it `password`. */
export async function signInElsewhere(phone: string, deviceName: string): Promise<SessionManager> {
  const origin = test.info().project.use.baseURL!;
  const { preferences, records, secureStorage } = new FakeDevice();
  const session = new SessionManager({ origin, preferences, records, secureStorage, deviceName, platform: 'android' });
  const login = LoginCoordinator.forSession(session);
  await login.sendSms(`+86${phone}`, true);
  await login.verifySms(localSmsCode, async () => true, true);
  if (session.tokens?.pair.user.passwordSet) return session;
  const identity = new IdentityCoordinator(session);
  await identity.sendCurrentSms('set_password');
  const proof = await identity.proof(await identity.verifyCurrentSms(localSmsCode, 'set_password'), 'set_password');
  await setFirstPassword(session, identity.check(), password, proof);
  await identity.close();
  return session;
}

export const spaced = (phone: string) => `\u202A+86 ${phone.slice(0, 3)} ${phone.slice(3, 7)} ${phone.slice(7)}\u202C`;

export async function openAccount(page: Page): Promise<void> {
  for (const key of ['tab-me', 'me-settings', 'settings-account']) await page.getByTestId(key).click();
}

/** The service does what the next such request asks, but its reply never comes. */
export function loseReply(page: Page, path: string): Promise<unknown> {
  return page.route(`**/me/${path}`, (route) => route.fetch().then(() => route.abort()), { times: 1 });
}

/** Asks for a code, and pastes it wherever the focus has gone. */
export async function pasteCode(page: Page, button: string, field: string): Promise<void> {
  await page.getByTestId(button).click();
  await expect(page.getByTestId(field)).toBeFocused();
  await page.keyboard.insertText(`${localSmsCode.slice(0, 3)} ${localSmsCode.slice(3)}`);
}
