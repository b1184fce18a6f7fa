import { beforeEach, expect, test, vi } from 'vitest';
import { failed } from '../../../service/replies.ts';
import { lost, replaced, unanswered } from '../../../service/trouble.ts';
import type { LanguageContext } from '../../common/app_language.ts';
import { SessionChangedException } from '../api/api_exception.ts';
import type { DeviceTarget, IdentityOperation } from '../sign_in/identity_coordinator.ts';
import { IdentityCoordinator } from '../sign_in/identity_coordinator.ts';
import { phoneA, SignInDevice, testPassword } from '../sign_in/testing/sign_in_in_tests.ts';
import { fetchDevices, fetchMe, logout, mutateDevices, requestDeletion, updateNickname } from './account_calls.ts';
import { deviceLabel } from './device_labels.ts';
import type { LoginDevice } from './login_devices.ts';
import { changePasswordWithProof } from './password_calls.ts';

beforeEach(() => void vi.spyOn(console, 'debug').mockImplementation(() => {}));

async function prove({ session }: SignInDevice, what: IdentityOperation, target?: DeviceTarget) {
  const identity = new IdentityCoordinator(session, target);
  const proof = await identity.proof(await identity.authenticate('password', 'reauth', what, testPassword), what);
  return { proof, operation: identity.check() };
}

test('the profile is kept for the time without a service, and changes no scope', async () => {
  const app = await SignInDevice.signedIn();
  const { scope } = app.session;
  expect(await updateNickname(app.session, ' Lin ')).toMatchObject({ nickname: 'Lin', phoneMask: '138****8000' });
  expect(scope.isCurrent(app.session)).toBe(true);
  expect((await app.restart()).session.tokens?.display?.nickname).toBe('Lin');
  await expect(updateNickname(new SignInDevice().session, 'Lin')).rejects.toMatchObject({ code: 10401 });
});

test.each([
  ['works at the third try', lost, 2, undefined],
  ['was done, but its reply lost', unanswered, 1, undefined],
  ['finds no network', lost, 3, '退出登录需要联网，当前仍保留本机登录状态'],
  ['meets a failing service', replaced(() => failed(500, 50000, '出错')), 3, '退出失败，服务端未吊销登录，请稍后重试'],
  ['is refused', replaced(() => failed(403, 10403, '不允许')), 1, '不允许'],
])('a sign-out that %s', async (_, trouble, times, message) => {
  const app = await SignInDevice.signedIn();
  const userId = app.session.scope.userId!;
  app.disturb('/auth/logout', trouble, times);
  expect(await logout(app.session).catch((error: Error) => error.message)).toBe(message);
  expect(app.service.accounts.loginsOf(userId)).toHaveLength(message ? 1 : 0);
  expect((await app.restart()).session.status).toBe(message ? 'authed' : 'guest');
});

test.each([
  [['remove'], undefined, 'guest'],
  [['remove', 'write'], 'logout_local_clear_failed', 'authed'],
] as const)('tokens that the device won’t %j are overwritten or reported', async (refused, reason, afterReload) => {
  const app = await SignInDevice.signedIn();
  for (const step of refused) vi.spyOn(app.device.secureStorage, step).mockRejectedValue(new Error('refused'));
  app.disturb('/auth/guest', lost);
  expect(await logout(app.session).catch((error: { reason: string }) => error.reason)).toBe(reason);
  expect((await app.restart()).session.status).toBe(afterReload);
});

test.each(['this', 'other', 'all others'])(
  '%s device is signed out, also when the first reply is lost',
  async (which) => {
    const app = await SignInDevice.signedIn();
    const other = await SignInDevice.signedIn({ service: app.service });
    const { devices, version } = await fetchDevices(app.session);
    const target = which === 'all others' ? undefined : devices.find(({ current }) => current === (which === 'this'));
    const what = target ? 'revoke_device' : 'logout_other_devices';
    const proven = await prove(app, what, { targetDeviceId: target?.id, deviceVersion: version });
    const send = () => mutateDevices(app.session, { ...proven, target, version, idempotencyKey: 'one' });
    app.disturb('/me/devices/*', unanswered);
    await expect(send()).rejects.toThrow();
    await send();
    await fetchMe(other.session).catch(() => {});
    expect([app.session.status, other.session.status]).toEqual(
      which === 'this' ? ['guest', 'authed'] : ['authed', 'guest'],
    );
  },
);

test('a new password whose tokens can’t be stored is sent once, and stored at the next try', async () => {
  const app = await SignInDevice.signedIn();
  const { operation, proof } = await prove(app, 'change_password');
  const change = (password: string) => changePasswordWithProof(app.session, operation, password, proof);
  vi.spyOn(app.device.secureStorage, 'write').mockRejectedValueOnce(new Error('full'));
  await expect(change('second2nd')).rejects.toMatchObject({ reason: 'credential_local_save_pending' });
  await expect(change('third3rd')).rejects.toMatchObject({ code: 10408 });
  await change('second2nd');
  await expect(change('second2nd')).rejects.toThrow(SessionChangedException);
  expect(app.requestsTo('/me/password/change')).toBe(1);
  expect((await fetchMe((await app.restart()).session)).passwordSet).toBe(true);
  expect(await new SignInDevice({ service: app.service }).byPassword(phoneA, 'second2nd')).toBe('success');
});

test.each([
  ['answered', undefined, true],
  ['done, but not answered', unanswered, true],
  ['lost on its way', lost, false],
])('a deletion that is %s', async (_, trouble, deleted) => {
  const app = await SignInDevice.signedIn();
  const key = `vuna.notes.v1.${app.session.localScope.userId}`;
  await app.device.preferences.set(key, 'note');
  const { operation, proof } = await prove(app, 'delete_account');
  if (trouble) app.disturb('/me/deletion', trouble);
  const [{ status }] = await Promise.allSettled([requestDeletion(app.session, operation, proof)]);
  expect([status, app.session.status, app.device.stored.preferences.has(key)]).toEqual(
    deleted ? ['fulfilled', 'guest', false] : ['rejected', 'authed', true],
  );
});

test('an app that ends while it clears a deleted account clears it at the next start, and nothing of the guests', async () => {
  const app = new SignInDevice();
  await app.bySms();
  const record = () => JSON.parse(app.device.preferences.getString('vuna.reader.owner.v1')!) as Record<string, string>;
  const keys = [record()['current'], record()['guest']].map((owner) => `vuna.notes.v1.${owner}`);
  for (const key of keys) await app.device.preferences.set(key, 'note');
  app.service.accounts.delete(app.session.scope.userId!);
  app.session.accountData.awaitWriter(() => new Promise(() => {}));
  void fetchMe(app.session);
  await expect.poll(() => app.session.status).toBe('initializing');

  const next = await app.restart();
  await expect(fetchMe(next.session)).rejects.toMatchObject({ code: 40103 });
  expect(keys.map((key) => next.device.stored.preferences.has(key))).toEqual([false, true]);
});

test('devices that look the same are told apart by as much of their ids as it takes', () => {
  const device = (name: string, end: string, platform = 'android') =>
    ({ name, platform, id: `00000000-0000-0000-0000-${end.padStart(12, '0')}` }) as LoginDevice;
  const all = [
    device('Pixel', 'a1000001'),
    device(' pixel', 'b1000001'),
    device('', '2'),
    device('Android', '3'),
    device('', '4', 'unknown'),
  ];
  const english = { tr: (_, text) => text } as LanguageContext;
  expect(all.map((one) => deviceLabel(english, one, all))).toEqual([
    'Pixel · A1000001',
    ' pixel · B1000001',
    'Android · 000002',
    'Android · 000003',
    'Device',
  ]);
});
