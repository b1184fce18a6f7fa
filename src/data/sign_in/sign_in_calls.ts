import type { JsonObject } from '../../common/json_values.ts';
import { parsePhoneNumber } from '../../common/phone_number.ts';
import { ApiException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import { loginFlowRequest } from '../session/login_requests.ts';
import { isIntegerIn, timeOf } from '../session/reply_fields.ts';
import type { LoginSessionOperation, SessionManager } from '../session/session_manager.ts';
import { hasExpired } from '../session/token_request.ts';
import type { AuthCredential } from './auth_provider.ts';
import { AuthProvider } from './auth_provider.ts';
import { AuthAttempt, AuthVerification } from './auth_replies.ts';
import type { PolicyConsent } from './policy_consent.ts';

/** Who makes the calls: a sign-in, or an identity flow. */
export interface AuthCaller {
  readonly session: SessionManager;
  readonly consent: PolicyConsent;
  /** Throws when the caller has been overtaken, else gives its operation. */
  readonly check: () => LoginSessionOperation;
}

/** How long WeChat or Apple may keep the reader. */
export const authorizationLimit = 150_000;

const credentialKeys: Readonly<Record<AuthProvider, readonly string[]>> = {
  phoneSms: ['phone', 'code'],
  phoneOneclick: ['login_token'],
  wechat: ['code', 'state'],
  apple: ['identity_token', 'authorization_code', 'state'],
  password: ['password'],
};

export function checkPhone(phone: string, code = -1): void {
  if (parsePhoneNumber(phone) !== phone) throw new ApiException(code, '请输入有效的中国大陆手机号');
}

export function isSmsCode(code: string): boolean {
  return /^[0-9]{6}$/.test(code);
}

export function checkResendTime(resendAt = 0): void {
  const left = resendAt - Date.now();
  if (left > 0)
    throw new ApiException(serviceCode.askedTooOften, '请稍后再获取验证码', {
      retryAfterSeconds: Math.floor(left / 1000) + 1,
    });
}

/** Fails with `refusal` unless the service offers the method here, and sees that its agreements are accepted. */
export async function prepareAttempt(caller: AuthCaller, provider: AuthProvider, refusal: string): Promise<void> {
  const { session, consent, check } = caller;
  const capabilities = await consent.currentCapabilities();
  check();
  const possible = provider !== 'apple' || session.platform === 'ios';
  if (!possible || !capabilities.offers(provider)) throw new ApiException(serviceCode.methodUnavailable, refusal);
  await consent.ensure(capabilities, check);
}

export async function openAttempt(
  { session, check }: AuthCaller,
  provider: AuthProvider,
  fields: JsonObject,
  options?: { readonly recoverInitialSource: boolean },
): Promise<AuthAttempt> {
  const body = { provider: AuthProvider.wireName(provider), platform: session.platform, ...fields };
  const reply = await loginFlowRequest(session, check(), '/auth/attempts', body, options);
  check();
  return AuthAttempt.fromJson(reply);
}

/** Without a number the code goes to the account's own. Gives the seconds until the next; none for a senseless reply. */
export async function requestCode(
  { session, check }: AuthCaller,
  attempt: AuthAttempt,
  phone: string | undefined,
): Promise<number | undefined> {
  const reply = await loginFlowRequest(session, check(), '/auth/sms/send', { ...attempt.secretBody, phone });
  check();
  const [wait, expiresAt] = [reply['resend_after'], timeOf(reply['expires_at'])];
  return isIntegerIn(wait, 1, 300) && expiresAt && !hasExpired(session, expiresAt) ? wait : undefined;
}

export function hasItsFields({ provider, fields }: AuthCredential, keys = credentialKeys[provider]): boolean {
  return Object.keys(fields).length === keys.length && keys.every((key) => fields[key]);
}

/** What WeChat or Apple hand back must belong to this very attempt. */
export function echoesState({ provider, fields }: AuthCredential, { state }: AuthAttempt): boolean {
  return !credentialKeys[provider].includes('state') || (state !== undefined && fields['state'] === state);
}

/** Gives none when the verdict is about another kind of identity, or is over already. */
export async function verifyAttempt(
  { session, check }: AuthCaller,
  attempt: AuthAttempt,
  { provider, fields }: AuthCredential,
): Promise<AuthVerification | undefined> {
  const body = { ...fields, provider: AuthProvider.wireName(provider), attempt_secret: attempt.attemptSecret };
  const reply = await loginFlowRequest(session, check(), `/auth/attempts/${attempt.attemptId}/verify`, body);
  check();
  const verification = AuthVerification.fromJson(reply);
  const expected = provider === 'phoneSms' || provider === 'phoneOneclick' ? 'phone' : provider;
  return verification.provider === expected && !hasExpired(session, verification.expiresAt) ? verification : undefined;
}
