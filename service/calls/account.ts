import { serviceCode } from '../../src/data/api/service_code.ts';
import { devicePolicy, displayHint, tokenOf } from '../accounts.ts';
import type { Body } from '../attempts.ts';
import type { LocalService, ServiceCall } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';
import { devicesChanged } from './sign_in.ts';
import { expired } from './verification.ts';

const me = '/api/app/v1/me';
const thirtyDays = 30 * 86_400_000;
const unproven = () => failed(403, serviceCode.unproven, '请先验证当前账号');

type Write = (body: Body, userId: string, call: ServiceCall) => Response;

/** What an owner sees and changes of the account: profile, identities, password, devices, and its end. */
export function addAccount(service: LocalService): void {
  const { accounts, attempts } = service;
  const onWrite = (method: string, path: string, write: Write) =>
    service.on(
      method,
      `${me}${path}`,
      accounts.registeredOnly(async (call, userId) => write((await call.request.json()) as Body, userId, call)),
    );

  const profile = (userId: string) =>
    succeeded({ ...accounts.describe(userId), profile: { nickname: accounts.get(userId).nickname ?? null } });

  const identities = (userId: string) => {
    const { identities: bound = [], passwordHash, phoneChangeAvailableAt = null } = accounts.get(userId);
    const items = bound.map((identity) => ({
      id: identity.id,
      provider: identity.provider,
      display_hint: displayHint(identity),
      verified_at: identity.verifiedAt,
      can_unbind: identity.provider !== 'phone' && bound.length > 1,
    }));
    const passwordSet = passwordHash !== undefined;
    return succeeded({ items, password_set: passwordSet, phone_change_available_at: phoneChangeAvailableAt });
  };

  const bind: Write = (body, userId) => {
    const identity = attempts.redeem(userId, body, 'bind')?.verified.identity;
    if (!identity) return expired();
    if (accounts.ownerOf(identity)) return failed(409, serviceCode.identityTaken, '此登录方式已绑定账号');
    accounts.bind(userId, identity);
    return identities(userId);
  };

  service.on(
    'GET',
    me,
    accounts.only((_, userId) => profile(userId)),
  );
  service.on(
    'GET',
    `${me}/identities`,
    accounts.registeredOnly((_, userId) => identities(userId)),
  );

  onWrite('PATCH', '/profile', ({ nickname }, userId) => {
    accounts.get(userId).nickname = String(nickname);
    return profile(userId);
  });

  onWrite('POST', '/identities', (body, userId, call) => {
    const provider = attempts.find(userId, body)?.verified?.identity?.provider;
    if (provider && accounts.identityOf(userId, provider))
      return failed(409, serviceCode.identityTaken, '账号已绑定此类登录方式');
    return bind(body, userId, call);
  });

  onWrite('DELETE', '/identities/:id', (_, userId, { params }) => {
    const account = accounts.get(userId);
    const kept = account.identities?.filter(({ id }) => id !== params['id']) ?? [];
    if (kept.length === 0) return failed(409, serviceCode.lastMethod, '请至少保留一种登录方式');
    account.identities = kept;
    return identities(userId);
  });

  onWrite('POST', '/phone/change', (body, userId, call) => {
    const account = accounts.get(userId);
    const lockedUntil = account.phoneChangeAvailableAt;
    if (lockedUntil && new Date(lockedUntil) > new Date()) {
      return failed(409, serviceCode.phoneChangedRecently, '每 30 天只能更换一次手机号', {
        data: { phone_change_available_at: lockedUntil },
      });
    }
    if (!attempts.useProof(userId, body, 'change_phone')) return unproven();
    const reply = bind(body, userId, call);
    if (!reply.ok) return reply;
    account.phoneChangeAvailableAt = new Date(Date.now() + thirtyDays).toISOString();
    return identities(userId);
  });

  for (const kind of ['set', 'change']) {
    onWrite('POST', `/password/${kind}`, (body, userId, { request }) => {
      if (!attempts.useProof(userId, body, `${kind}_password`)) return unproven();
      accounts.setPassword(userId, String(body['new_password']));
      const own = accounts.loginOf(request);
      accounts.revoke(userId, (login) => login !== own);
      return succeeded(accounts.openSession(userId, 'credentials_updated', own?.device, tokenOf(request)));
    });
  }

  service.on(
    'GET',
    `${me}/devices`,
    accounts.registeredOnly(({ request }, userId) => {
      const withoutDevice = accounts.loginsOf(userId).filter(([, { device }]) => !device);
      return succeeded({
        devices: accounts.devicesOf(userId, request),
        legacy_sessions: withoutDevice.map(([token, { sessionId, createdAt }]) => ({
          session_id: sessionId,
          platform: 'android',
          last_seen_at: createdAt,
          current: token === tokenOf(request),
        })),
        version: accounts.get(userId).deviceVersion ?? 0,
        policy: devicePolicy,
      });
    }),
  );

  const isPresentList = ({ version }: Body, userId: string) => version === (accounts.get(userId).deviceVersion ?? 0);

  onWrite('DELETE', '/devices/:id', (body, userId, { params }) => {
    if (attempts.useProof(userId, body, 'revoke_device')?.['target_device_id'] !== params['id']) return unproven();
    if (!isPresentList(body, userId)) return devicesChanged();
    accounts.revoke(userId, (login) => login?.device?.id === params['id']);
    return succeeded({});
  });

  onWrite('POST', '/devices/logout-others', (body, userId, { request }) => {
    if (!attempts.useProof(userId, body, 'logout_other_devices')) return unproven();
    if (!isPresentList(body, userId)) return devicesChanged();
    accounts.revoke(userId, (login) => login !== accounts.loginOf(request));
    return succeeded({});
  });

  onWrite('POST', '/deletion', (body, userId) => {
    if (!attempts.useProof(userId, body, 'delete_account')) return unproven();
    accounts.delete(userId);
    return succeeded({ deleted: true });
  });
}
