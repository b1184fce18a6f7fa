/*
 * Runs the device list state against the test service, with a phone as this device and a tablet as
 * a second one. The cases cover what is hardest to see on screen: a sign-out whose reply was lost,
 * a list that went stale, signing out this very device, leaving the page halfway, and losing the
 * account. Troubles are set up before the request they are meant to hit.
 */
import { expect, test } from 'vitest';
import { type Trouble, unanswered } from '../../../../service/trouble.ts';
import { logout } from '../../../data/session/account_calls.ts';
import type { LoginDevice } from '../../../data/session/login_devices.ts';
import { SignInDevice } from '../../../data/sign_in/testing/sign_in_in_tests.ts';
import { AccountApp, refused } from '../testing/account_in_tests.ts';
import { LoginDevicesState } from './login_devices_state.ts';

/**
 * Opens the page as the phone. The tablet has to sign in before start, or the first list would not
 * contain it.
 */
async function devicesPage() {
  const app = await AccountApp.signedIn({ deviceName: 'Phone' });
  const addDevice = (deviceName: string) => SignInDevice.signedIn({ service: app.device.service, deviceName });
  await addDevice('Tablet');
  const { state } = app.open((context) => new LoginDevicesState(context, app.session));
  await state.start();
  const [phone, tablet] = state.list!.devices;
  // The dialog and the password check are answered alongside signOut, not after it: signOut does
  // not settle until both are done, so awaiting it first would hang.
  const signOut = (target?: LoginDevice) =>
    Promise.all([
      state.signOut(target),
      app.answer('device-sign-out-confirm', true).then(() => app.verifyByPassword()),
    ]);
  const names = () => state.list?.devices.map(({ name }) => name);
  return { app, state, phone, tablet, addDevice, signOut, names };
}

test('a sign-out in doubt is sent again exactly as it was', async () => {
  const { app, state, tablet, signOut, names } = await devicesPage();
  const sent: string[] = [];
  // One trouble per send: no answer, then a 502, then the real reply. Neither of the first two
  // proves what became of the request, so both must leave it pending.
  for (const trouble of [unanswered, refused(502, 50000), (answer) => answer()] satisfies Trouble[]) {
    app.device.disturb('/me/devices/*', async (answer, request) => {
      // Records key and body together, so three sends that collapse to a set of size 1 were the
      // same in both.
      sent.push(`${request.headers.get('idempotency-key')} ${await request.clone().text()}`);
      return trouble(answer, request);
    });
  }
  await signOut(tablet);
  expect([state.idle, state.message]).toEqual([false, 'Network or storage unavailable. Try again.']);
  await state.retryPending();
  await state.retryPending();
  expect([sent.length, new Set(sent).size]).toEqual([3, 1]);
  expect([names(), state.idle, state.message]).toEqual([['Phone'], true, undefined]);
  expect(app.device.login.credentialCheckBusy).toBe(false);
});

test('a list that has changed is loaded again, and the next sign-out is verified against it', async () => {
  const { state, addDevice, signOut, names } = await devicesPage();
  // Signs in behind the page's back, so the version the page holds is out of date when signOut
  // sends it.
  await addDevice('Laptop');
  await signOut();
  expect([state.message, state.idle]).toEqual(['The device list changed. Verify your identity again.', true]);
  expect(names()).toEqual(['Phone', 'Tablet', 'Laptop']);
  await signOut();
  expect(names()).toEqual(['Phone']);
});

test('signing this device out ends as a guest with the page closed, also when the first reply was lost', async () => {
  const { app, state, phone, signOut } = await devicesPage();
  app.device.disturb('/me/devices/*', unanswered);
  await signOut(phone);
  await state.retryPending();
  expect([app.session.status, app.home.navigator.canPop]).toEqual(['guest', false]);
});

test('a page that is left with a sign-out in doubt frees the account for other changes', async () => {
  const { app, state, signOut } = await devicesPage();
  app.device.disturb('/me/devices/*', unanswered);
  await signOut();
  // The unanswered sign-out keeps the identity flow open, and with it the hold on the account's
  // credential checks.
  expect(app.device.login.credentialCheckBusy).toBe(true);
  state.dispose();
  // Polled, because the hold need not be gone by the time dispose returns.
  await expect.poll(() => app.device.login.credentialCheckBusy).toBe(false);
});

test('the list goes with its account', async () => {
  const { app, state } = await devicesPage();
  await logout(app.session);
  // A refresh after the logout must neither load nor leave an error, as the page no longer speaks
  // for any account.
  await state.refresh();
  expect([state.sameOwner, state.list, state.message]).toEqual([false, undefined, undefined]);
});
