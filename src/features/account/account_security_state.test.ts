import { expect, test } from 'vitest';
import { Held, lost } from '../../../service/trouble.ts';
import { logout, updateNickname } from '../../data/session/account_calls.ts';
import { AccountSecurityState } from './account_security_state.ts';
import { AccountApp, refused } from './testing/account_in_tests.ts';

test('the remembered name shows only when the network is missing', async () => {
  const app = await AccountApp.signedIn();
  await updateNickname(app.session, 'Lin');
  const { state } = app.open(() => new AccountSecurityState(app.session));
  app.device.disturb('/me', lost);
  await state.reload();
  expect(state.offlineAccount).toEqual({ id: app.session.scope.userId, name: 'Lin' });
  app.device.disturb('/me', refused(500, 50000));
  await state.reload();
  expect(state.offlineAccount).toBeUndefined();
});

test('a new owner never sees the profile of the one before', async () => {
  const app = await AccountApp.signedIn();
  const { state } = app.open(() => new AccountSecurityState(app.session));
  state.start();
  await expect.poll(() => state.profile.value?.accountType).toBe('registered');
  state.setBlocked(true);
  const held = new Held();
  app.device.disturb('/me', held.trouble, 2);
  await logout(app.session);
  expect([state.profile.value, state.blocked]).toEqual([undefined, false]);
  held.release();
  await expect.poll(() => state.profile.value?.accountType).toBe('guest');
});
