/*
 * Tests when the Apple credential monitor ends a session, with a fake kit answering for Apple and
 * a fake service behind the app. A shared helper signs a device in, gives the service an Apple
 * context for that session and builds a monitor around both. The tests then vary the kit's answer
 * or disturb the invalidation request, and compare the session's status, in two of them also as a
 * later start of the app finds it.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { failed, succeeded } from '../../../../service/replies.ts';
import { Held, lost, replaced } from '../../../../service/trouble.ts';
import { hostChannel } from '../../../platform/host_channel.ts';
import { FakeKits } from '../testing/fake_kits.ts';
import { SignInDevice } from '../testing/sign_in_in_tests.ts';
import { AppleCredentialMonitor } from './apple_credential_monitor.ts';
import { appleChannel, SignInWithApplePort } from './apple_port.ts';

const invalidate = '/auth/apple-credential/invalidate';

beforeEach(() => void vi.spyOn(console, 'debug').mockImplementation(() => {}));

/** A session that came from Apple; `check` starts the monitor and ends with its first check. */
async function watched(state: string, enabled = true) {
  const kits = new FakeKits();
  const app = await SignInDevice.signedIn();
  const { user, sessionId } = app.session.tokens!.pair;
  // User and session ids come from the live sign-in, so that the context describes the very
  // session under test.
  const apple = {
    user_id: user.id,
    session_id: sessionId,
    identity_id: '5',
    user_identifier: '001.abc',
    credential_generation: 1,
    authorized_at: '2026-01-01T00:00:00Z',
  };
  app.service.on('GET', '/api/app/v1/me/apple-credential', () => succeeded({ apple }));
  app.service.on('POST', `/api/app/v1${invalidate}`, () => succeeded());
  kits.answers['apple.getCredentialState'] = () => state;
  const monitor = new AppleCredentialMonitor(
    app.login,
    new SignInWithApplePort(hostChannel(appleChannel)),
    () => enabled,
  );
  // The monitor listens to the lifecycle object that the whole module shares, so it has to let go
  // before the next test.
  onTestFinished(() => monitor.stop());
  const check = async () => {
    monitor.start();
    // A permitted check raises this mark before `start` returns, so the wait can't pass too early;
    // with checks off, it is false from the outset.
    await vi.waitFor(() => expect(monitor['_checking']).toBe(false));
  };
  return { kits, app, check };
}

// An unfamiliar word reaches the monitor as "unknown" and must end nothing. A revoked credential
// ends the session even when the invalidation meets `lost`, whereas a 409 reply with code 10413
// must keep it.
test.each([
  ['authorized', undefined, 'authed'],
  ['something new', undefined, 'authed'],
  ['transferred', undefined, 'guest'],
  ['revoked', lost, 'guest'],
  ['revoked', replaced(() => failed(409, 10413, '已重新授权')), 'authed'],
])('when Apple says "%s" (%#), the next start finds the right session', async (state, trouble, status) => {
  const { app, check } = await watched(state);
  if (trouble) app.disturb(invalidate, trouble);
  await check();
  // Looking at both the running app and a restarted one catches an ending that was never stored.
  expect([app.session.status, (await app.restart()).session.status]).toEqual([status, status]);
});

test('Apple’s own notice starts a check, and an app that ends in the middle of it doesn’t come back signed in', async () => {
  const { kits, app, check } = await watched('authorized');
  // The first check must finish before the notice is sent, because the monitor registers for
  // notices during a check.
  await check();
  const held = new Held();
  app.disturb(invalidate, held.trouble);
  kits.answers['apple.getCredentialState'] = () => 'revoked';
  await kits.tell('apple', 'credentialRevoked');
  await held.arrived;
  // Starts from the same stored data while the invalidation is still held: the running app says
  // "authed", yet the restart must already find "guest".
  const later = new SignInDevice({ service: app.service, device: app.device.restart() });
  await later.session.restore();
  expect([app.session.status, later.session.status]).toEqual(['authed', 'guest']);
});

test('nothing is asked where checks are off, and an answer counts for nothing once an account change has begun', async () => {
  const off = await watched('revoked', false);
  await off.check();
  expect(off.app.requestsTo('/me/apple-credential')).toBe(0);

  const { kits, app, check } = await watched('revoked');
  // The lease begins while Apple's answer is pending, so "revoked" comes back too late to count.
  // One question and a kept session are expected.
  kits.answers['apple.getCredentialState'] = () => app.login.leaseIdentities().then(() => 'revoked');
  await check();
  expect([kits.count('apple.getCredentialState'), app.session.status]).toEqual([1, 'authed']);
});
