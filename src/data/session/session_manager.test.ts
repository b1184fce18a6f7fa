/*
 * Drives a `SessionManager` through start, refusal, sign-in, account deletion and storage faults,
 * against a fake device and a service that logs its requests. `connect` builds one such set, and
 * its `ask` sends an authenticated request answered with the user id the service recognised, so
 * comparing answers shows whether the session changed. Tests then revoke or delete accounts or
 * disturb a path, and read the outcome from scopes, storage and the number of guest sign-ins. A
 * restart is played by handing a restarted device to a new connection.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { failed, succeeded } from '../../../service/replies.ts';
import { Held, lost, replaced } from '../../../service/trouble.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { atEveryStep } from '../../platform/testing/faults.ts';
import { ApiException, SessionChangedException } from '../api/api_exception.ts';
import { readServiceData } from '../api/service_reply.ts';
import { TransportError } from '../api/transport_error.ts';
import { ServiceConnection } from '../testing/service_connection.ts';
import { bearer } from './session_manager.ts';

const whoPath = '/api/app/v1/who';

const printed = vi.spyOn(console, 'debug');
// The `void` matters: the mock is itself a function, and Vitest would call a function returned
// from `beforeEach` as a cleanup.
beforeEach(() => void printed.mockReset().mockImplementation(() => {}));

function connect(options: ConstructorParameters<typeof ServiceConnection>[0] = {}) {
  const connection = new ServiceConnection(options);
  const { service, session, client } = connection;
  service.on(
    'GET',
    whoPath,
    service.accounts.only((_, userId) => succeeded(userId)),
  );
  // The default scope is taken anew at each call, so a plain `ask()` belongs to the session of
  // that moment. Passing an older scope asks on behalf of a session that may be over.
  const ask = async (scope = session.scope) => {
    const url = `${session.origin}${whoPath}`;
    const build = (token: string) => ({ method: 'GET', url, headers: bearer(token) }) as const;
    return readServiceData(await session.authenticatedResponse(client, build, { scope }));
  };
  const guests = () => service.log.filter(({ path }) => path === '/api/app/v1/auth/guest').length;
  return { ...connection, ask, guests };
}

/** A device that was signed in before, as its secure storage remembers it. */
function signedIn(outcome: string, { service } = connect(), device = new FakeDevice(), more = {}) {
  // The outcome decides which reader `ReaderOwners` gives the account: "guest_upgraded" and
  // "registered_created" take over the guests' owner, while "existing_logged_in" files under its
  // own user id unless it was a guest here before.
  const tokens = { ...service.accounts.create('registered', outcome), ...more };
  device.stored.secrets.set('vuna.auth.tokens.v1', JSON.stringify({ pair: tokens }));
  return connect({ service, device });
}

test('requests on a fresh install share one guest, whose token goes to secure storage only', async () => {
  const { ask, guests, session, device } = connect();
  // Both calls start without tokens; the second finds the `_restoring` promise of the first and
  // waits for it instead of signing in again.
  const [first, second] = await Promise.all([ask(), ask()]);
  expect(first).toBe(second);
  expect([guests(), session.status, session.scope.userId]).toEqual([1, 'guest', first]);

  const token = await session.accessToken();
  expect(device.stored.secrets.get('vuna.auth.tokens.v1')).toContain(token);
  expect(JSON.stringify([...device.stored.preferences])).not.toContain(token);
  expect(JSON.stringify(printed.mock.calls)).not.toContain(token);

  // This service is a new one that never issued the token, so the same token with no guest sign-in
  // can only have come from secure storage.
  const later = connect({ service: connect().service, device: device.restart() });
  await later.session.restore();
  expect([later.guests(), await later.session.accessToken()]).toEqual([0, token]);
});

test('a revoked token makes one new guest, and voids the old work but nothing of the device', async () => {
  const { ask, guests, session, service } = connect();
  const old = String(await ask());
  const [scope, localScope] = [session.scope, session.localScope];
  service.accounts.revoke(old);

  const results = await Promise.allSettled([ask(), ask(), ask()]);
  expect(results.map((result) => result.status === 'rejected' && result.reason)).toEqual(
    Array.from({ length: 3 }, () => new SessionChangedException()),
  );
  // One sign-in for the first guest and one for its replacement: the refusals that come later fail
  // the scope check, because the first had already raised the epoch.
  expect(guests()).toBe(2);
  expect(scope.isCurrent(session)).toBe(false);
  // Dropping and replacing tokens raises `epoch`, but guests share one owner, so `_localEpoch`
  // stays and work on local data goes on.
  expect(localScope.isCurrent(session)).toBe(true);
  await expect(ask(scope)).rejects.toThrow(SessionChangedException);
  expect(await ask()).not.toBe(old);
});

// 40102 is not among the codes that renew a session, and the other two bodies are no JSON object,
// so `_readRefusal` hands the response back and the caller sees an ordinary error.
test.each([
  ['another refusal', () => failed(401, 40102, '密码错误'), 40102],
  ['the page of a gateway', () => new Response('<html>Sign in to the network</html>', { status: 401 }), 401],
  ['a JSON text that is no reply', () => new Response('[]', { status: 401 }), 401],
])('a 401 with %s leaves the session alone', async (_, reply, code) => {
  const { ask, guests, service } = connect();
  await ask();
  service.disturb(whoPath, replaced(reply));
  await expect(ask()).rejects.toMatchObject({ code, status: 401 });
  expect(guests()).toBe(1);
});

test('a request that was under way when the account changed brings nothing back', async () => {
  const { ask, session, service } = connect();
  const old = String(await ask());
  const held = new Held();
  service.disturb(whoPath, held.trouble);
  const late = ask();
  // The request must have reached the service under the old session before the account is revoked.
  // Its reply then meets a newer epoch and is cancelled, whatever its status.
  await held.arrived;
  service.accounts.revoke(old);
  await expect(ask()).rejects.toThrow(SessionChangedException);
  held.release();
  await expect(late).rejects.toThrow(SessionChangedException);
  expect(session.scope.userId).not.toBe(old);
});

// Two renewals are allowed within `renewalMemory`. The first guest is refused and replaced, then
// the second; when the third is refused, two renewals are on record and the 401 goes to the
// caller. That makes three guest sign-ins.
test.each([40100, 40101, 40103])(
  'screens that load anew with every session end with the refusal %i, not with guest after guest',
  async (code) => {
    const { ask, guests, session, service } = connect();
    await ask();
    service.disturb(
      whoPath,
      replaced(() => failed(401, code, '')),
      100,
    );
    const loads: Promise<unknown>[] = [];
    for (let screen = 0; screen < 2; screen++) {
      session.addListener(() => void loads.push(ask().catch((error: ApiException) => error.status)));
    }
    await ask().catch(() => {});
    // Every renewal notifies the listeners, which push further loads while earlier ones are
    // awaited, so the length is read again on each pass.
    for (let done = 0; done < loads.length; done++) await loads[done];
    expect([guests(), ...(await Promise.all(loads.slice(-2)))]).toEqual([3, 401, 401]);
  },
);

test('a token refused during a sign-in is no reason for a new guest', async () => {
  const { ask, guests, session, service } = connect();
  const login = await session.beginLoginOperation(() => true);
  service.accounts.revoke(session.scope.userId!);
  await expect(ask()).rejects.toMatchObject({ code: 10409 });
  expect(guests()).toBe(1);
  // Cancelling raises the login generation, so the old operation fails its check, and with
  // `_login` cleared the next refusal may renew the session again.
  session.cancelLoginOperation(login);
  expect(() => session.checkLoginOperation(login)).toThrow(SessionChangedException);
  await expect(ask()).rejects.toThrow(SessionChangedException);
  expect(guests()).toBe(2);
});

test('an account deleted elsewhere takes its data along, but a guest never the reader’s own', async () => {
  const guest = connect();
  await guest.ask();
  // This account takes over the guests' owner, so its user id and its owner differ, and keys filed
  // under one can be told from keys filed under the other.
  const account = signedIn('registered_created');
  await account.ask();

  for (const { ask, session, device, service } of [guest, account]) {
    const [userId, owner] = [session.scope.userId!, session.localScope.userId!];
    const own = { [`vuna.notes.v1.${owner}`]: 'note', [`vuna.reading_time.${owner}.total.7`]: 60 };
    const accounts = { [`vuna.home.owner.v1.${userId}.en.2`]: 'home', [`vuna.browse.owner.v1.${userId}`]: 'visits' };
    // The id stands here where a book's name would be. Deletion must go by the place of the owner
    // in the key, not by finding the id somewhere in it.
    const others = { [`vuna.bookmarks.v2.someone.${userId}`]: 'a book of that name', 'vuna.local_shelf.v2': 'books' };
    await device.preferences.setAll({ ...own, ...accounts, ...others });
    const records = { [`vuna.excerpts.v2.${owner}.7`]: 'excerpt', [`vuna.excerpts.v2.someone.${owner}`]: 'another' };
    await device.records.setAll(records);
    service.accounts.delete(userId);

    await expect(ask()).rejects.toEqual(new ApiException(40103, '账号已注销', { status: 401 }));
    const kept = (keys: object) => Object.keys(keys).filter((key) => device.stored.preferences.has(key)).length;
    // For a guest only the user id's data goes, since its owner is the device's reader; for a
    // registered account the owner's data goes too.
    expect([kept(others), kept(accounts), kept(own)]).toEqual([2, 0, session === guest.session ? 2 : 0]);
    expect(device.stored.records.size).toBe(session === guest.session ? 2 : 1);
    expect(session.status).toBe('guest');
    expect(session.localScope.userId === owner).toBe(session === guest.session);
  }
});

test('a deleted account’s data is removed after the writes that were under way, before anybody gets a new session', async () => {
  const { ask, guests, session, device, service } = connect();
  await ask();
  // Asks for a session the moment the tokens are dropped. `becomeNewGuest` shares its promise
  // before it notifies, so this call waits for the cleaning up instead of signing in ahead of it.
  session.addListener(() => void session.restore());
  const key = `vuna.browse.owner.v1.${session.scope.userId}`;
  session.accountData.awaitWriter(async () => {
    await Promise.resolve();
    await device.preferences.set(key, 'late');
  });
  service.accounts.delete(session.scope.userId!);
  await expect(ask()).rejects.toThrow('账号已注销');
  expect(device.stored.preferences.has(key)).toBe(false);
  // Had the old tokens been forgotten after the new guest's were saved, storage would now be
  // empty.
  expect(device.stored.secrets.get('vuna.auth.tokens.v1')).toContain(await session.accessToken());
  expect(guests()).toBe(2);
});

test('an account that grew out of the guest takes the device’s reader along; others bring their own', async () => {
  const first = connect();
  await first.ask();
  const reader = first.session.localScope.userId!;
  expect(reader).toMatch(/^reader-[0-9a-f-]{36}$/);

  const grown = signedIn('guest_upgraded', first, first.device.restart());
  // Checked before `restore`: the owner comes from the record in the preferences, with no tokens
  // read yet.
  expect(grown.session.localScope.userId).toBe(reader);
  await grown.session.restore();
  expect([grown.session.status, grown.session.localScope.userId]).toEqual(['authed', reader]);

  const other = signedIn('existing_logged_in', first, grown.device.restart());
  const before = other.session.localScope;
  await other.session.restore();
  expect(other.session.localScope.userId).toBe(other.session.scope.userId);
  expect(before.isCurrent(other.session)).toBe(false);

  other.service.accounts.revoke(other.session.scope.userId!);
  await expect(other.ask()).rejects.toThrow(SessionChangedException);
  const guest = other.session.localScope.userId!;
  expect(guest).toMatch(/^reader-/);
  // The upgraded account took the old owner with it, and the guests got a new one at that moment.
  expect(guest).not.toBe(reader);
});

test('one refused write loses neither the reader of the device nor a working session', async () => {
  await atEveryStep('fail', async (faults) => {
    const first = connect({ device: new FakeDevice(faults) });
    await first.ask();
    // `ReaderOwners` writes its record without anyone awaiting it, so pending writes get a little
    // time before the restart.
    await new Promise((resolve) => setTimeout(resolve, 5));
    const later = connect({ service: first.service, device: first.device.restart() });
    expect(later.session.localScope.userId).toBe(first.session.localScope.userId);
    expect(await later.ask()).toBe(later.session.scope.userId);
  });
});

test('without a service the device has its reader, a request tells of the connection, and the next one succeeds', async () => {
  const { ask, session, service } = connect();
  // The warm-up uses up the first loss and only logs it, the first `ask` meets the second, and the
  // next finds the service. A failed restore clears `_restoring`, so each attempt starts afresh.
  service.disturb('/api/app/v1/auth/guest', lost, 2);
  await session.warmup();
  expect([session.status, session.localScope.userId]).toEqual(['initializing', expect.stringMatching(/^reader-/)]);
  await expect(ask()).rejects.toThrow(TransportError);
  expect(await ask()).toBe(session.scope.userId);
});

test('where secure storage is refused, the session lives in memory', async () => {
  const device = new FakeDevice();
  const refuse = () => Promise.reject(new Error('refused'));
  const { ask } = connect({ secureStorage: { read: refuse, write: refuse, remove: refuse }, device });
  // `_restore` applies the guest's tokens even if saving them failed, so the second request finds
  // them in memory.
  expect(await ask()).toBe(await ask());
});

test.each([
  ['enforce', 1],
  ['off', 0],
])('with the device limit at "%s", leaving the book releases online use %i times', async (mode, times) => {
  const { session, service } = signedIn('existing_logged_in', undefined, undefined, { device: {}, policy: { mode } });
  // Taken before the restore, this scope is out of date once tokens are applied, so its release
  // sends nothing. Only the current scope's can count, and its lost request is swallowed.
  const before = session.scope;
  await session.restore();
  const path = '/api/app/v1/me/online-use/release';
  service.disturb(path, lost);
  await Promise.all([session.releaseOnlineUse(before), session.releaseOnlineUse(session.scope)]);
  expect(service.log.filter((request) => request.path === path)).toHaveLength(times);
});

test.each(['not JSON', '{"pair":{"access_token":"short"}}'])(
  'a stored session of %s gives way to a new guest',
  async (text) => {
    const device = new FakeDevice();
    device.stored.secrets.set('vuna.auth.tokens.v1', text);
    const { ask, session } = connect({ device });
    await ask();
    expect(session.status).toBe('guest');
  },
);

// With `readerBootstrap` off there is no `ReaderOwners`, and `localScope` falls back to the
// account's id, which is undefined until the first session.
test('without a reader of its own, a device files everything under the account', async () => {
  const { ask, session } = connect({ readerBootstrap: false });
  expect(session.localScope.userId).toBeUndefined();
  await ask();
  expect(session.localScope.userId).toBe(session.tokens!.pair.user.id);
});
