/*
 * Plays whole sign-ins through `SignInDevice`, then compares the coordinator's phase, the
 * session's user, the device's records and the logins that the service holds. `disturb` arranges
 * trouble for the next requests to a path, and `restart` brings the app up again on what the
 * device has stored, so a test can tell what is merely in memory from what lasts. The service is
 * shared across restarts, and by further devices when passed on. Sign-ins by SMS on one
 * coordinator need `skip` between them, because its wait for another code outlives the run.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { localSmsCode } from '../../../service/attempts.ts';
import { failed } from '../../../service/replies.ts';
import { Held, lost, replaced, unanswered } from '../../../service/trouble.ts';
import { SessionChangedException } from '../api/api_exception.ts';
import { fetchDevices, fetchMe } from '../session/account_calls.ts';
import { PolicyVersions } from '../settings/policy_versions.ts';
import { hasConfirmedRegisteredSession } from './sign_in_setup.ts';
import { altered, phoneA, phoneB, SignInDevice, testPassword, yes } from './testing/sign_in_in_tests.ts';

// The `void` keeps the hook from returning the spy, which Vitest would take for a cleanup function
// and call after the test.
beforeEach(() => void vi.spyOn(console, 'debug').mockImplementation(() => {}));
// Undoes the date that `skip` sets, which would otherwise carry over into the next test.
afterEach(() => void vi.useRealTimers());

/**
 * The attempt's id differs from one sign-in to the next, hence the wildcard.
 */
const anyVerify = '/auth/attempts/*/verify';
/**
 * The status is 200, so only the body shows that the reply is no answer of the service. Each use
 * builds a new `Response`, since a body can be read once.
 */
const hotelPage = replaced(() => new Response('<html>Welcome to the hotel</html>'));

/**
 * Guests are left out, so comparing the result with a list of one id also proves that no second
 * account was made.
 */
function registered({ service: { accounts } }: SignInDevice): string[] {
  return accounts.ids.filter((id) => accounts.get(id).type === 'registered');
}

/**
 * `loginsOf` gives pairs of a token and its login; a login without a device is not counted.
 */
function sessionsOf({ service }: SignInDevice, userId: string): number {
  return service.accounts.loginsOf(userId).filter(([, { device }]) => device).length;
}

/**
 * Moves the date alone and fires no timers. It starts from the present date, mocked or not, so
 * several skips add up.
 */
function skip(seconds: number): void {
  vi.setSystemTime(Date.now() + seconds * 1000);
}

test('a guest signs up by SMS and keeps the device’s records; a second device enters the same account', async () => {
  const first = new SignInDevice();
  await first.session.restore();
  const [guest, records] = [first.session.scope.userId, first.session.localScope];
  expect(await first.bySms()).toBe('success');
  expect([first.login.phase, first.session.scope.userId]).toEqual(['authed', guest]);
  expect(records.isCurrent(first.session) && hasConfirmedRegisteredSession(first.session)).toBe(true);

  const second = new SignInDevice({ service: first.service });
  const asked = vi.fn(yes);
  await second.login.sendSms(phoneA, true);
  // A wrong code leaves the run in place, so the right one below is accepted without a second
  // `sendSms`.
  await expect(second.login.verifySms('000000', asked, true)).rejects.toMatchObject({ code: 10405 });
  expect(await second.login.verifySms(localSmsCode, asked, true)).toBe('success');
  // One call for two tries: the wrong code fails before the reader is asked about the switch.
  expect(asked.mock.calls).toEqual([['138****8000']]);
  expect((await second.restart()).session.scope.userId).toBe(guest);
});

// A lost request leaves the service as it was, whereas an unanswered one has been carried out. The
// app can't tell these apart, so both must lead to the same end.
describe.each([
  ['never arrives', lost],
  ['is not answered', unanswered],
  ['meets a hotel’s page', hotelPage],
  ['meets a failing service', replaced(() => failed(503, 50300, '维护中'))],
])('when a request %s', (_, trouble) => {
  // The phase depends on whether the run has something pending. Up to the verification nothing is,
  // so a failure is plain; from the completion on the account may already be entered, so the
  // status is unknown.
  test.each([
    ['/auth/capabilities', 'failed'],
    ['/auth/attempts', 'failed'],
    ['/auth/sms/send', 'failed'],
    [anyVerify, 'failed'],
    ['/auth/complete', 'statusUnknown'],
    ['/me', 'statusUnknown'],
  ])(
    'at %s, the phase is %s; a retry or a reload leads to one account with the guest’s records',
    async (path, phase) => {
      for (const reloads of [false, true]) {
        let app = new SignInDevice();
        await app.session.restore();
        const owner = app.session.localScope.userId;
        app.disturb(path, trouble);
        await expect(app.bySms()).rejects.toThrow();
        expect(app.login.phase).toBe(phase);

        // Passes the 60 s for which the coordinator holds back another code.
        skip(61);
        if (reloads) app = await app.restart();
        // After a reload the coordinator is new and has no run to retry, so the sign-in starts
        // afresh unless the stored tokens have already restored the account.
        if (app.login.phase === 'statusUnknown') await app.login.retryStatus();
        else if (app.session.status !== 'authed') await app.bySms();
        // A further restart makes the checks below read what was stored, not what this app still
        // has in memory.
        const { session } = await app.restart();
        expect([session.scope.userId]).toEqual(registered(app));
        expect([session.localScope.userId, sessionsOf(app, session.scope.userId!)]).toEqual([owner, 1]);
      }
    },
  );
});

test('an account that a lost reply made of an earlier guest still takes the records along', async () => {
  let app = new SignInDevice();
  await app.session.restore();
  const [guest, owner] = [app.session.scope.userId!, app.session.localScope.userId];
  app.disturb('/auth/complete', unanswered);
  await expect(app.bySms()).rejects.toThrow();
  // Ends the guest's own session at the service, so that the second sign-in can't just go on in
  // it.
  app.service.accounts.revoke(guest);
  app = await app.restart();
  await app.bySms();
  expect([app.session.scope.userId, app.session.localScope.userId]).toEqual([guest, owner]);
});

describe('an unknown status', () => {
  // The completion never reaches the service: the app is in doubt, the service has made no
  // account, and the session is still the guest's.
  async function inDoubt(): Promise<SignInDevice> {
    const app = new SignInDevice();
    app.disturb('/auth/complete', lost);
    await expect(app.bySms()).rejects.toThrow();
    return app;
  }

  // The refusal comes from `_checkFree`, before a run is made, so neither the pending run nor its
  // notice is replaced.
  test('lets no other sign-in start, and keeps its notice', async () => {
    const app = await inDoubt();
    await expect(app.byPassword()).rejects.toThrow('请先重试确认账号状态或安全退出');
    expect([app.login.phase, app.login.notice]).toEqual(['statusUnknown', 'unreachable']);
  });

  // Any verdict on the repeated request settles the doubt. The run ends as `failed`, and
  // `_checkFree` lets the next sign-in through.
  test.each([
    ['a refusal', failed(400, 10407, '认证已过期')],
    ['a dead token', failed(401, 40100, '登录已失效')],
  ])('ends with %s, and the next sign-in works', async (_, reply) => {
    const app = await inDoubt();
    app.disturb(
      '/auth/complete',
      replaced(() => reply),
    );
    await expect(app.login.retryStatus()).rejects.toThrow();
    expect(app.login.phase).toBe('failed');
    skip(61);
    expect(await app.bySms()).toBe('success');
  });

  test('is left without a network by a guest, who stays the same one', async () => {
    const app = await inDoubt();
    const { scope } = app.session;
    app.disturb('/me', lost);
    await app.login.signOut();
    // `signOut` doesn't wait for its question to the service. The first request is lost, so the
    // second shows that it goes on asking.
    await vi.waitFor(() => expect(app.requestsTo('/me')).toBe(2));
    await fetchMe(app.session);
    expect([app.login.phase, scope.isCurrent(app.session)]).toEqual(['cancelled', true]);
  });

  test('stays after a failed sign-out, so that the retry still works', async () => {
    const app = new SignInDevice();
    app.disturb('/me', lost);
    await expect(app.bySms()).rejects.toThrow();
    app.disturb('/auth/logout', lost, 3);
    await expect(app.login.signOut()).rejects.toMatchObject({ reason: 'logout_network_unavailable' });
    expect(app.login.phase).toBe('statusUnknown');
    // `signOut` drops a run beforehand only if its tokens are not yet installed. Here they are, so
    // the run survives the failed logout and can still be confirmed.
    expect(await app.login.retryStatus()).toBe('success');
  });

  test('does not keep the rest of the app from a new guest once its page is closed', async () => {
    const app = await inDoubt();
    await app.login.detach();
    expect(app.login.notice).toBe('pageClosed');
    // Once the session is found dead it changes, and `_followSession` ends the kept run, since the
    // doubt was about the old session.
    app.service.accounts.revoke(app.session.scope.userId!);
    await expect(fetchMe(app.session)).rejects.toThrow(SessionChangedException);
    expect([app.session.status, app.login.phase]).toEqual(['guest', 'idle']);
  });

  // A sign-in by password has no `decision` in its pending request, and `detach` cancels such a
  // run instead of keeping it. The later retry finds nothing pending and a guest's session, hence
  // the demand to sign in again.
  test('keeps a password for a retry on the same page only', async () => {
    const app = new SignInDevice();
    app.service.accounts.register(phoneA, testPassword);
    app.disturb('/auth/login', lost, 2);
    await expect(app.byPassword()).rejects.toThrow();
    await expect(app.login.retryStatus()).rejects.toThrow();
    expect([app.login.phase, app.requestsTo('/auth/login')]).toEqual(['statusUnknown', 2]);
    await app.login.detach();
    await expect(app.login.retryStatus()).rejects.toThrow('请重新登录');
    expect(app.session.status).toBe('guest');
  });

  test('keeps no choice of a device that a password led to, once its page is closed', async () => {
    const { service } = await SignInDevice.signedIn();
    // With the one above this makes three devices, so the next sign-in has to choose one to sign
    // out.
    for (let more = 0; more < 2; more++) await SignInDevice.signedIn({ service });
    const app = new SignInDevice({ service });
    app.login.deviceSelector = async (devices) => devices[0]?.id;
    app.disturb('/auth/device-selection/complete', lost);
    await expect(app.byPassword()).rejects.toThrow();
    await app.login.detach();
    await expect(app.login.retryStatus()).rejects.toThrow('请重新登录');
  });

  test.each(['by a safe exit', 'by one without a network', 'by a reload'])(
    'that is left %s leaves no way into the account that the service has made of the guest',
    async (how) => {
      let app = new SignInDevice();
      app.disturb('/auth/complete', unanswered);
      await expect(app.bySms()).rejects.toThrow();
      const [{ userId }, owner, token] = [
        app.session.scope,
        app.session.localScope.userId,
        await app.session.accessToken(),
      ];
      const asGuest = { accountType: 'guest', phoneVerified: false, phoneMask: undefined };
      // While the outcome is in doubt, the app must go on describing a guest, both in what `/me`
      // yields and in the user kept with the tokens.
      expect([await fetchMe(app.session), app.session.tokens?.pair.user]).toMatchObject([asGuest, asGuest]);

      if (how === 'by one without a network') app.disturb('/me', lost);
      if (how === 'by a reload') {
        app = await app.restart();
        // After a reload no run is left that could claim the account, so the session is given up
        // as soon as the service is asked.
        await expect(fetchMe(app.session)).rejects.toThrow(SessionChangedException);
      } else await app.login.signOut();
      const tokens = () => app.service.accounts.loginsOf(userId!).map(([each]) => each);
      // The old token goes in the background, after `signOut` has returned, so this has to wait.
      await vi.waitFor(() => expect(tokens()).not.toContain(token));
      expect(await fetchMe(app.session)).toMatchObject(asGuest);
      expect(app.session.scope.userId).not.toBe(userId);

      skip(61);
      await app.bySms();
      expect([app.session.scope.userId, app.session.localScope.userId]).toEqual([userId, owner]);
    },
  );
});

describe('closing', () => {
  // Stops with the completion at the service and its reply held back. The account exists
  // beforehand, so `sessionsOf` counts just the login made here. `ended` turns a rejection into a
  // value, which keeps it from being reported as unhandled before a test awaits it.
  async function completing() {
    const app = new SignInDevice();
    const userId = app.service.accounts.register(phoneA);
    const held = new Held();
    app.disturb('/auth/complete', held.trouble);
    const ended = app.bySms().catch((error: unknown) => error);
    await held.arrived;
    return { app, userId, held, ended };
  }

  // `cancel` drops the run at once. After `detach` it is kept as `statusUnknown`, until the late
  // reply ends it as `cancelled`.
  test.each(['cancel', 'detach'] as const)('by %s gives back the tokens that still arrive', async (how) => {
    const { app, userId, held, ended } = await completing();
    await app.login[how]();
    held.release();
    expect(await ended).toBeInstanceOf(SessionChangedException);
    await vi.waitFor(() => expect(sessionsOf(app, userId)).toBe(0));
    expect([app.login.phase, app.session.status]).toEqual(['cancelled', 'guest']);
  });

  // `retryStatus` finds the step still under way and returns its promise, so no second completion
  // is sent.
  test('and coming back before the reply lets that reply count', async () => {
    const { app, userId, held } = await completing();
    await app.login.detach();
    const retried = app.login.retryStatus();
    held.release();
    expect(await retried).toBe('success');
    expect([app.session.scope.userId, app.requestsTo('/auth/complete')]).toEqual([userId, 1]);
  });

  test('while the tokens are being stored leaves the guest, also after a reload', async () => {
    const { app, held, ended } = await completing();
    const guest = app.session.scope.userId;
    const { secureStorage } = app.device;
    const write = secureStorage.write.bind(secureStorage);
    // The page closes just before the first write, which then still goes through. The new tokens
    // do reach the storage, so the guest's must be put back there, as the restart below checks.
    vi.spyOn(secureStorage, 'write').mockImplementationOnce((key, value) =>
      app.login.detach().then(() => write(key, value)),
    );
    held.release();
    await ended;
    expect([app.login.phase, app.session.scope.userId]).toEqual(['cancelled', guest]);
    expect((await app.restart()).session.scope.userId).toBe(guest);
  });
});

test('a switch whose tokens can’t be stored fails, and leaves the first account signed in', async () => {
  const app = await SignInDevice.signedIn();
  const [a, b] = [app.session.scope.userId, app.service.accounts.register(phoneB)];
  vi.spyOn(app.device.secureStorage, 'write').mockRejectedValue(new Error('full'));
  await expect(app.bySms(phoneB)).rejects.toMatchObject({ reason: 'credential_local_save_pending' });
  // Tokens that could not be stored are given back, or the second account would keep a login that
  // no device uses.
  await vi.waitFor(() => expect(sessionsOf(app, b)).toBe(0));
  expect([app.login.phase, (await fetchMe(app.session)).id]).toEqual(['failed', a]);
  expect((await app.restart()).session.scope.userId).toBe(a);
});

test.each(['tokens', 'installation'])(
  'a start that can’t read its %s does not bring the first account back after a switch',
  async (secret) => {
    const { service, device } = await SignInDevice.signedIn();
    const b = service.accounts.register(phoneB);
    const app = new SignInDevice({ service, device: device.restart() });
    const { secureStorage } = app.device;
    const read = secureStorage.read.bind(secureStorage);
    vi.spyOn(secureStorage, 'read').mockImplementation((key) =>
      key.includes(secret) ? Promise.reject(new Error('busy')) : read(key),
    );
    // A copy, since the live map would be compared with itself. Asking for a code must not
    // overwrite secrets that merely could not be read.
    const before = new Map(app.device.stored.secrets);
    await app.login.sendSms(phoneB, true);
    expect(app.device.stored.secrets).toEqual(before);
    await app.login.verifySms(localSmsCode, yes, true);
    expect((await app.restart()).session.scope.userId).toBe(b);
  },
);

describe('verifying the present account again', () => {
  type Try = (app: SignInDevice) => Promise<unknown>;
  // The revoked session has a code of its own: it fails for being dead, before the number can
  // matter.
  test.each<[string, Try, number]>([
    ['a number without an account', (app) => app.bySms('+8613700137000'), 10408],
    ['another account’s number', (app) => app.bySms(phoneB), 10408],
    ['another account’s password', (app) => app.byPassword(phoneB), 10408],
    [
      'a session that was revoked',
      (app) => (app.service.accounts.revoke(app.session.scope.userId!), app.bySms('+8613700137000')),
      40101,
    ],
  ])('with %s makes and enters no account', async (_, attempt, code) => {
    const app = await SignInDevice.signedIn();
    const other = app.service.accounts.register(phoneB, testPassword);
    app.login.requireCurrentAccount = true;
    await expect(attempt(app)).rejects.toMatchObject({ code });
    await vi.waitFor(() => expect(sessionsOf(app, other)).toBe(0));
    // The two are the account signed in and `other`; a third would have been made by the attempt.
    expect([app.login.phase, registered(app).length]).toEqual(['failed', 2]);
    // Does not name the first account, because the revoked case does not stay in it.
    expect(app.session.scope.userId).not.toBe(other);
  });

  test('asks nothing, and leaves the device’s records in place', async () => {
    const app = await SignInDevice.signedIn();
    const records = app.session.localScope;
    app.login.requireCurrentAccount = true;
    // Had the question been asked, its `false` would have made the outcome `cancelled`.
    expect(await app.login.loginPassword(phoneA, testPassword, async () => false, true)).toBe('success');
    expect(records.isCurrent(app.session)).toBe(true);
  });
});

// The first try uses a number without an account, which must not lead to a new one from within an
// account. The others alter the service's verdict, and are stopped before the completion.
test('an account never makes a second one, and a verdict of the wrong kind signs nobody in', async () => {
  const app = await SignInDevice.signedIn();
  await expect(app.bySms(phoneB)).rejects.toThrow('登录核验响应不匹配或已过期');
  for (const change of [{ disposition: 'bind_current' }, { identity: { provider: 'wechat', display_hint: '' } }]) {
    skip(61);
    app.disturb(anyVerify, altered(change));
    await expect(app.bySms()).rejects.toThrow('登录核验响应不匹配或已过期');
  }
  expect(app.requestsTo('/auth/complete')).toBe(0);
});

test('at the device limit the reader chooses who goes; a lost reply signs out no second device', async () => {
  const first = await SignInDevice.signedIn({ deviceName: 'old' });
  const { service } = first;
  for (const deviceName of ['b', 'c']) await SignInDevice.signedIn({ service, deviceName });
  const app = new SignInDevice({ service, deviceName: 'new' });
  app.login.deviceSelector = async () => undefined;
  expect(await app.byPassword()).toBe('cancelled');
  // An id that belongs to no device is refused by the service, whereas choosing none just cancels.
  app.login.deviceSelector = async () => crypto.randomUUID();
  await expect(app.byPassword()).rejects.toMatchObject({ code: 10431 });

  app.login.deviceSelector = async (devices) => devices.find(({ name }) => name === 'old')?.id;
  // The service has already signed out `old` when its reply is lost. The retry sends the very same
  // request, so `b` and `c` stay.
  app.disturb('/auth/device-selection/complete', unanswered);
  await expect(app.bySms()).rejects.toThrow();
  expect(await app.login.retryStatus()).toBe('success');
  expect((await fetchDevices(app.session)).devices.map(({ name }) => name)).toEqual(['b', 'c', 'new']);
  await expect(fetchMe(first.session)).rejects.toThrow(SessionChangedException);
});

test('a password is not sent before the switch is confirmed; a wrong one fails and no more', async () => {
  const app = new SignInDevice();
  const asked = vi.fn(async () => false);
  expect(await app.login.loginPassword(phoneA, testPassword, asked, true)).toBe('cancelled');
  expect([asked.mock.calls, app.requestsTo('/auth/login')]).toEqual([[['+86138****8000']], 0]);
  const { scope } = app.session;
  await expect(app.byPassword()).rejects.toMatchObject({ code: 40102 });
  expect([app.login.phase, scope.isCurrent(app.session)]).toEqual(['failed', true]);
});

// The wait is kept between 1 and 300 s, and what is left is rounded up. A code sent without a
// refusal counts 60 s, and 60 − 25.5 = 34.5 gives 35; 900 becomes 300, and 299.5 gives 300; 0
// becomes 1, and 0.5 gives 1.
test.each([
  [undefined, 25.5, 35],
  [900, 0.5, 300],
  [0, 0.5, 1],
])(
  'after a wait of %s s asked for by a refusal, %d s later, a code is held back for %i s',
  async (refusedFor, later, wait) => {
    // Fakes the date alone: it stands still, which makes the seconds exact, while real timers keep
    // asynchronous work going.
    vi.useFakeTimers({ toFake: ['Date'] });
    const app = new SignInDevice();
    const data = { retry_after: refusedFor };
    if (refusedFor !== undefined)
      app.disturb(
        '/auth/sms/send',
        replaced(() => failed(429, 10412, '太频繁', { data })),
      );
    await app.login.sendSms(phoneA, true).catch(() => {});
    // Giving up the run does not shorten the wait, nor does another number below: the time belongs
    // to the coordinator, which refuses without a request.
    await app.login.cancel();
    skip(later);
    await expect(app.login.sendSms(phoneB, true)).rejects.toMatchObject({ code: 10412, retryAfterSeconds: wait });
    expect(app.requestsTo('/auth/sms/send')).toBe(1);
  },
);

test('a phone whose clock is an hour fast signs in by the service’s time', async () => {
  const app = new SignInDevice();
  const then = Date.now() - 3_600_000;
  // The service's clock is 3600 s behind and its deadline 300 s ahead of that, so by the phone's
  // clock it passed 55 minutes ago. The `date` header lets the app measure against the service's
  // time.
  const behind = altered({ expires_at: new Date(then + 300_000) }, { date: new Date(then).toUTCString() });
  for (const path of ['/auth/attempts', '/auth/sms/send', anyVerify]) app.disturb(path, behind);
  expect(await app.bySms()).toBe('success');
});

describe('newer agreements', () => {
  const newer = new PolicyVersions('2026-11-19', '2026-12-01');

  function withNewerTerms(answer: (app: SignInDevice) => boolean) {
    const app = new SignInDevice();
    app.changeCapabilities({ terms_version: newer.terms });
    const presenter = vi.fn(async () => answer(app));
    app.setup.policyUpdatePresenter = presenter;
    return { app, presenter, accepted: () => app.setup.privacyConsent!.acceptedVersions!.equals(newer) };
  }

  test('are shown once, recorded, and the sign-in goes on', async () => {
    const { app, presenter, accepted } = withNewerTerms(() => true);
    expect(await app.bySms()).toBe('success');
    expect([presenter.mock.calls.length, accepted()]).toEqual([1, true]);
  });

  // In the second case the reader accepts, but the terms change while they are shown. That consent
  // is for versions no longer in force, so it is not recorded.
  test.each<[string, (app: SignInDevice) => boolean, string]>([
    ['declined', () => false, 'cancelled'],
    ['changed again meanwhile', (app) => (app.changeCapabilities({ terms_version: '2026-12-02' }), true), 'failed'],
  ])('%s, let nothing go out and are not recorded', async (_, answer, phase) => {
    const { app, accepted } = withNewerTerms(answer);
    await expect(app.bySms()).rejects.toThrow();
    expect([app.login.phase, accepted(), app.requestsTo('/auth/attempts')]).toEqual([phase, false, 0]);
  });

  test('declined between verification and completion leave nothing unknown', async () => {
    const { app } = withNewerTerms(() => false);
    // Takes the newer terms back, so that the sign-in starts without a question; they return
    // during the verification, before its answer.
    app.changeCapabilities({});
    app.disturb(anyVerify, (answer) => (app.changeCapabilities({ terms_version: newer.terms }), answer()));
    await expect(app.bySms()).rejects.toThrow();
    expect([app.login.phase, app.requestsTo('/auth/complete')]).toEqual(['cancelled', 0]);
  });

  // The newer terms are not yet accepted, so `canUseNative` does not look at whether the provider
  // is enabled; the `false` has to come from the driver. Two loads at once and a later one share a
  // single request.
  test('make no native method usable in a browser', async () => {
    const { app } = withNewerTerms(() => true);
    await Promise.all([app.login.loadCapabilities(), app.login.loadCapabilities()]);
    await app.login.loadCapabilities();
    expect(app.requestsTo('/auth/capabilities')).toBe(1);
    expect([await app.login.canUseNative('wechat'), await app.login.canUseNative('phoneOneclick')]).toEqual([
      false,
      false,
    ]);
  });
});
