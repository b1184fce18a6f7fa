import { serviceCode } from '../../src/data/api/service_code.ts';
import { builtInPolicyVersions } from '../../src/data/settings/policy_versions.ts';
import type { Identity } from '../accounts.ts';
import { displayHint, newSecret } from '../accounts.ts';
import type { Attempt, Body } from '../attempts.ts';
import { inFiveMinutes, localSmsCode } from '../attempts.ts';
import type { LocalService } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';

export const expired = () => failed(400, serviceCode.attemptExpired, '认证已过期，请重新验证');

export function capabilitiesFor(platform: string | null) {
  const providers = ['phone_sms', 'phone_oneclick', 'wechat', 'apple', 'password'].map((provider) => {
    const enabled = provider !== 'apple' || platform === 'ios';
    return { provider, enabled, reason: enabled ? 'available' : 'unsupported_platform' };
  });
  const { privacy, terms } = builtInPolicyVersions;
  return { providers, cache_max_age: 60, privacy_version: privacy, terms_version: terms, phone_regions: ['CN'] };
}

/** Proving an identity: to sign in, to bind it, or to show again who one is. */
export function addVerification(service: LocalService): void {
  const { accounts, attempts } = service;

  service.on('GET', '/api/app/v1/auth/capabilities', ({ url }) =>
    succeeded(capabilitiesFor(url.searchParams.get('platform'))),
  );

  service.on(
    'POST',
    '/api/app/v1/auth/attempts',
    accounts.only(async ({ request }, userId) => {
      const { id, secret, expiresAt, state, nonce } = attempts.open(userId, (await request.json()) as Body);
      return succeeded({ attempt_id: id, attempt_secret: secret, expires_at: expiresAt, state, nonce });
    }),
  );

  service.on(
    'POST',
    '/api/app/v1/auth/sms/send',
    accounts.only(async ({ request }, userId) => {
      const body = (await request.json()) as Body;
      const attempt = attempts.find(userId, body);
      if (!attempt) return expired();
      const phone = body['phone'] ?? accounts.identityOf(userId, 'phone')?.subject;
      if (typeof phone !== 'string') return failed(400, serviceCode.phoneNeeded, '请先绑定手机号');
      attempt.codeSentTo = phone;
      return succeeded({ resend_after: 60, expires_at: attempt.expiresAt });
    }),
  );

  service.on(
    'POST',
    '/api/app/v1/auth/attempts/:id/verify',
    accounts.only(async ({ request, params }, userId) => {
      const body = (await request.json()) as Body;
      const attempt = attempts.find(userId, { ...body, attempt_id: params['id'] });
      if (!attempt) return expired();
      if (attempt.asked['provider'] === 'password') {
        const known = attempt.asked['purpose'] === 'reauth' && accounts.hasPassword(userId, String(body['password']));
        return known ? verified(attempt, 'reauth_current') : failed(400, serviceCode.wrongPassword, '手机号或密码错误');
      }
      const identity = provenIdentity(attempt, body);
      if (!identity) return failed(400, serviceCode.wrongSmsCode, '验证码错误或已过期');
      const owner = accounts.ownerOf(identity);
      if (attempt.asked['purpose'] === 'reauth') {
        if (owner !== userId) return failed(400, serviceCode.unproven, '请使用当前账号已绑定的方式认证');
        return verified(attempt, 'reauth_current', identity);
      }
      if (attempt.asked['purpose'] === 'bind') {
        return owner
          ? failed(409, serviceCode.identityTaken, '此登录方式已绑定账号')
          : verified(attempt, 'bind_current', identity);
      }
      if (owner) return verified(attempt, owner === userId ? 'login_existing' : 'account_switch_required', identity);
      return verified(attempt, accounts.get(userId).type === 'guest' ? 'upgrade_guest' : 'create_registered', identity);
    }),
  );

  service.on(
    'POST',
    '/api/app/v1/auth/reauth/complete',
    accounts.registeredOnly(async ({ request }, userId) => {
      const attempt = attempts.redeem(userId, (await request.json()) as Body, 'reauth');
      if (!attempt) return expired();
      return succeeded({
        reauth_proof: attempts.makeProof(attempt),
        operation: attempt.asked['operation'],
        user_id: userId,
        session_id: accounts.loginOf(request)?.sessionId,
        expires_at: attempt.expiresAt,
      });
    }),
  );
}

/** No carrier, WeChat or Apple is asked: what their kit hands over is taken for the identity itself. */
function provenIdentity({ asked, codeSentTo, state }: Attempt, body: Body): Identity | undefined {
  const { provider } = asked;
  if (provider === 'phone_oneclick') return { provider: 'phone', subject: String(body['login_token']) };
  if (provider === 'wechat' || provider === 'apple') {
    const subject = String(body[provider === 'apple' ? 'identity_token' : 'code']);
    return body['state'] === state ? { provider, subject } : undefined;
  }
  if (!codeSentTo || body['code'] !== localSmsCode || (body['phone'] ?? codeSentTo) !== codeSentTo) return undefined;
  return { provider: 'phone', subject: codeSentTo };
}

function verified(attempt: Attempt, disposition: string, identity?: Identity): Response {
  attempt.verified = { ticket: newSecret(), disposition, identity };
  return succeeded({
    login_ticket: attempt.verified.ticket,
    expires_at: inFiveMinutes(),
    disposition,
    identity: { provider: identity?.provider ?? 'password', display_hint: identity ? displayHint(identity) : '' },
  });
}
