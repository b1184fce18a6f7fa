/*
 * Runs `IdentityCoordinator` and `IdentityFlow` against a signed-in test device whose replies can
 * be lost or altered. The tests follow a change of phone from its codes to the write, show which
 * replies yield no proof, and check who holds the session: when a second flow or a sign-in must
 * wait, and when it is free again.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { localSmsCode } from '../../../service/attempts.ts';
import { lost } from '../../../service/trouble.ts';
import { SessionChangedException } from '../api/api_exception.ts';
import { fetchIdentities } from '../session/account_calls.ts';
import { IdentityCoordinator } from './identity_coordinator.ts';
import { IdentityFlow } from './identity_flow.ts';
import { unavailableNativeAuthDriver } from './native/native_auth_driver.ts';
import { altered, phoneA, phoneB, SignInDevice, testPassword } from './testing/sign_in_in_tests.ts';

beforeEach(() => void vi.spyOn(console, 'debug').mockImplementation(() => {}));

test('the phone is changed with a code for each number, and is done although the profile can’t be read', async () => {
  const app = await SignInDevice.signedIn();
  const identity = new IdentityCoordinator(app.session);
  // A code for the account's own number and one for the new number are out at the same time; the
  // second must not displace the first.
  await identity.sendCurrentSms('change_phone');
  await identity.sendSms(phoneB, 'bind', 'change_phone');
  // The same number again before its waiting time is over.
  await expect(identity.sendSms(phoneB, 'bind', 'change_phone')).rejects.toMatchObject({ code: 10412 });
  // The code is right but was sent to `phoneB`, so it can't be used for `phoneA`.
  await expect(identity.verifySms(localSmsCode, 'bind', 'change_phone', phoneA)).rejects.toMatchObject({ code: 10407 });

  const proof = await identity.proof(await identity.verifyCurrentSms(localSmsCode, 'change_phone'), 'change_phone');
  const ticket = await identity.verifySms(localSmsCode, 'bind', 'change_phone', phoneB);
  // From here the profile can't be read, yet the write below must still give the changed
  // identities.
  app.disturb('/me', lost);
  const changed = await identity.write('/me/phone/change', 'POST', { ...ticket.body, reauth_proof: proof });
  expect(changed.forProvider('phone')?.displayHint).toBe('139****9000');
  expect(await fetchIdentities(app.session)).toEqual(changed);
});

// The first row spoils the verdict, which stops `authenticate`; the others spoil the exchange,
// which stops `proof`. Both end in the same code.
test.each([
  ['/auth/attempts/*/verify', { disposition: 'bind_current' }],
  ['/auth/reauth/complete', { session_id: crypto.randomUUID() }],
  ['/auth/reauth/complete', { user_id: '1' }],
  ['/auth/reauth/complete', { operation: 'change_phone' }],
  ['/auth/reauth/complete', { expires_at: '2020-01-01T00:00:00Z' }],
])('a reply to %s with %j proves nothing', async (path, change) => {
  const app = await SignInDevice.signedIn();
  const identity = new IdentityCoordinator(app.session);
  app.disturb(path, altered(change));
  const proving = identity
    .authenticate('password', 'reauth', 'delete_account', testPassword)
    .then((ticket) => identity.proof(ticket, 'delete_account'));
  await expect(proving).rejects.toMatchObject({ code: 10408 });
});

test('one flow holds the session: no second one and no sign-in until it is closed, and none for a guest', async () => {
  const app = await SignInDevice.signedIn();
  const [first, second] = [new IdentityCoordinator(app.session), new IdentityCoordinator(app.session)];
  await first.begin();
  await expect(second.begin()).rejects.toThrow('账号操作正在进行，请稍后重试');
  await expect(app.byPassword()).rejects.toThrow('账号操作正在进行，请稍候');
  // Not awaited: the second flow has to get the session even when it asks while the first is still
  // closing.
  void first.close();
  await second.begin();
  // A closed flow can't be opened again by using it.
  await expect(first.sendCurrentSms('set_password')).rejects.toThrow(SessionChangedException);
  await expect(new IdentityCoordinator(new SignInDevice().session).begin()).rejects.toMatchObject({ code: 10401 });
});

test('a sign-in whose page was left before its account was confirmed holds up no change of that account', async () => {
  const app = new SignInDevice();
  // The sign-in fails while reading the account, after which its page is left. The change of
  // account must still go through, and the sign-in must end as 'authed'.
  app.disturb('/me', lost);
  await expect(app.bySms()).rejects.toThrow();
  await app.login.detach();
  await new IdentityCoordinator(app.session).sendCurrentSms('set_password');
  expect(app.login.phase).toBe('authed');
});

test('a page’s flow is closed when the page has gone, kept for a repeated write, and remembers a failed close', async () => {
  const close = vi.fn(async () => {});
  const app = await SignInDevice.signedIn({ driver: { ...unavailableNativeAuthDriver, close } });
  const gone = new IdentityFlow(app.session);
  // The page goes while its action runs, so the flow has to let go of the session once the action
  // ends.
  await gone.run(async () => gone.dispose());
  expect(app.login.credentialCheckBusy).toBe(false);

  const flow = new IdentityFlow(app.session);
  // Collects the session operation that `check` gives. A set tells objects apart by identity, so a
  // size of 1 means that both runs used one and the same flow.
  const seen = new Set<unknown>();
  const write = async (identity: IdentityCoordinator) => void seen.add(identity.check());
  // The outcome of the first write is unknown, and `keepOpenAfter` keeps the flow open for a
  // repeat.
  const inDoubt = flow.run((identity) => write(identity).then(() => Promise.reject(new Error('lost'))), {
    keepOpenAfter: () => true,
  });
  await expect(inDoubt).rejects.toThrow('lost');
  // Only the next close of the native page fails: the repeated write succeeds, but the session
  // stays held until `retryClose` works.
  close.mockRejectedValueOnce(new Error('still open'));
  await flow.run(write);
  expect([seen.size, flow.closeFailed, app.login.credentialCheckBusy]).toEqual([1, true, true]);
  await flow.retryClose();
  expect([flow.closeFailed, app.login.credentialCheckBusy]).toEqual([false, false]);
});
