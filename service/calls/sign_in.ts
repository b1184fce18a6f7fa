import { serviceCode } from '../../src/data/api/service_code.ts';
import type { Installation } from '../accounts.ts';
import { devicePolicy, newSecret, tokenOf } from '../accounts.ts';
import type { Body } from '../attempts.ts';
import { inFiveMinutes, installationOf } from '../attempts.ts';
import type { LocalService } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';
import { expired } from './verification.ts';

interface Entry {
  readonly userId: string;
  readonly outcome: string;
  readonly from: Installation;
}

/** The last step into an account, with the limit on its devices, and the way out. */
export function addSignIn(service: LocalService): void {
  const { accounts, attempts } = service;
  const awaitingChoice = new Map<unknown, Entry>();

  const enter = (request: Request, entry: Entry) => {
    const { userId, outcome, from } = entry;
    const devices = accounts.devicesOf(userId, request);
    const known = accounts.loginsOf(userId).some(([, { device }]) => device?.installationId === from.installationId);
    if (known || devices.length < devicePolicy.max_devices) {
      return succeeded(accounts.openSession(userId, outcome, from, tokenOf(request)));
    }
    const token = newSecret();
    awaitingChoice.set(token, entry);
    const data = {
      reason: 'device_selection_required',
      user_id: userId,
      selection_token: token,
      expires_at: inFiveMinutes(),
      version: accounts.get(userId).deviceVersion,
      devices,
    };
    return failed(409, serviceCode.deviceLimit, '登录设备已达上限', { data });
  };

  service.on(
    'POST',
    '/api/app/v1/auth/complete',
    accounts.only(async ({ request }, asking) => {
      const body = (await request.json()) as Body;
      const attempt = attempts.redeem(asking, body, 'login');
      if (!attempt?.verified.identity) return expired();
      const { identity, disposition } = attempt.verified;
      const decision = disposition === 'account_switch_required' ? 'confirm_switch' : disposition;
      const owner = accounts.ownerOf(identity);
      const isNew = decision === 'upgrade_guest' || decision === 'create_registered';
      if (body['decision'] !== decision || isNew !== !owner)
        return failed(409, serviceCode.signInOvertaken, '账号确认已失效，请重新开始');
      const from = installationOf(attempt.asked);
      if (owner) return enter(request, { userId: owner, outcome: outcomeOfEntering(owner, asking), from });
      const userId = decision === 'upgrade_guest' ? asking : accounts.add('registered');
      accounts.get(userId).type = 'registered';
      accounts.bind(userId, identity);
      return enter(request, { userId, outcome: userId === asking ? 'guest_upgraded' : 'registered_created', from });
    }),
  );

  service.on(
    'POST',
    '/api/app/v1/auth/login',
    accounts.only(async ({ request }, asking) => {
      const body = (await request.json()) as Body;
      const userId = accounts.ownerOf({ provider: 'phone', subject: String(body['phone']) });
      if (!userId || !accounts.hasPassword(userId, String(body['password']))) {
        return failed(401, serviceCode.wrongPassword, '手机号或密码错误');
      }
      return enter(request, { userId, outcome: outcomeOfEntering(userId, asking), from: installationOf(body) });
    }),
  );

  service.on(
    'POST',
    '/api/app/v1/auth/device-selection/complete',
    accounts.only(async ({ request }) => {
      const body = (await request.json()) as Body;
      const entry = awaitingChoice.get(body['selection_token']);
      if (!entry) return expired();
      awaitingChoice.delete(body['selection_token']);
      if (body['version'] !== accounts.get(entry.userId).deviceVersion) return devicesChanged();
      accounts.revoke(entry.userId, (login) => login?.device?.id === body['device_id']);
      return enter(request, entry);
    }),
  );

  // Not through `only`: giving back tokens that were never used leaves their predecessor alone.
  service.on('POST', '/api/app/v1/auth/logout', ({ request }) => {
    if (accounts.userOf(request) === undefined) return failed(401, serviceCode.notSignedIn, '登录已失效');
    accounts.endSession(tokenOf(request));
    return succeeded();
  });
}

export const devicesChanged = () => failed(409, serviceCode.devicesChanged, '设备列表已变化，请重新验证');

function outcomeOfEntering(userId: string, asking: string): string {
  return userId === asking ? 'existing_logged_in' : 'account_switched';
}
