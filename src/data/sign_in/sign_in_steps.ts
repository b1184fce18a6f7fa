/*
 * Leads from the reader's chosen method to the request that `completeSignIn` sends. SMS codes and
 * native methods open an attempt, obtain a credential for it, have it verified and turn the
 * verdict into a login decision; a password needs no attempt and goes to completion directly.
 * Sending a code and entering it are two calls on the same run, joined by `run.smsCode`. A reader
 * who declines ends in 'cancelled', while an overtaken run ends in an exception.
 */
import { withTimeLimit } from '../../common/async/time_limit.ts';
import { maskPhoneNumber } from '../../common/phone_number.ts';
import { ApiException, SessionChangedException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import type { LoginDecision } from '../session/login_requests.ts';
import { InitialLoginSourceInvalidException } from '../session/login_requests.ts';
import { hasExpired } from '../session/token_request.ts';
import type { AuthCredential, AuthOutcome, AuthProvider } from './auth_provider.ts';
import type { AuthAttempt, AuthVerification } from './auth_replies.ts';
import { IdentityTicket } from './auth_replies.ts';
import type { NativeAuthDriver } from './native/native_auth_driver.ts';
import {
  authorizationLimit,
  echoesState,
  hasItsFields,
  openAttempt,
  prepareAttempt,
  requestCode,
  verifyAttempt,
} from './sign_in_calls.ts';
import { completeSignIn, wrongAccount } from './sign_in_completion.ts';
import type { ConfirmSwitch, SignInRun } from './sign_in_run.ts';

/** Gives the seconds until another code may be asked for. */
export async function sendSignInCode(run: SignInRun, phone: string): Promise<number> {
  const attempt = await createAttempt(run, 'phoneSms');
  const wait = await requestCode(run, attempt, phone);
  if (wait === undefined) throw new ApiException(-1, '短信发送响应格式错误');
  // Stored only after a valid reply, so a failed resend leaves an earlier code's attempt usable
  // until it expires.
  run.smsCode = { attempt, phone };
  return wait;
}

/**
 * The phone comes from the run, so the code is checked against the number it was sent to.
 * `run.smsCode` survives a failed verification, and another code can be tried on the same attempt.
 */
export async function signInByCode(run: SignInRun, code: string, confirmSwitch: ConfirmSwitch): Promise<AuthOutcome> {
  if (!run.smsCode) throw new ApiException(serviceCode.attemptExpired, '请先获取短信验证码');
  const { attempt, phone } = run.smsCode;
  return verifyAndComplete(run, attempt, { provider: 'phoneSms', fields: { phone, code } }, confirmSwitch);
}

/**
 * The account is unknown until the tokens arrive, so the question about switching comes first,
 * with the masked number as its hint, and no decision is passed on.
 */
export async function signInByPassword(
  run: SignInRun,
  phone: string,
  password: string,
  confirmSwitch: ConfirmSwitch,
): Promise<AuthOutcome> {
  const { session, consent, check } = run;
  const capabilities = await consent.currentCapabilities();
  await consent.ensure(capabilities, check);
  const { enabled, reason } = capabilities.provider('password');
  // A disabled password method is still tried when the reason is 'not_configured'; with another
  // reason it is refused here.
  if (!enabled && reason !== 'not_configured')
    throw new ApiException(serviceCode.methodUnavailable, '密码登录暂不可用');
  // A run that verifies the present account again has nothing to switch to; `completeSignIn`
  // compares the account id instead.
  if (!run.expectedUserId && !(await askToSwitch(run, confirmSwitch, maskPhoneNumber(phone)))) return 'cancelled';
  const body = { phone, password, platform: session.platform, ...(await session.installation()) };
  return completeSignIn(run, { method: 'POST', path: '/auth/login', body }, undefined);
}

export async function signInNatively(
  run: SignInRun,
  driver: NativeAuthDriver,
  provider: AuthProvider,
  confirmSwitch: ConfirmSwitch,
): Promise<AuthOutcome> {
  let attempt = await createAttempt(run, provider);
  const isOneclick = provider === 'phoneOneclick';
  run.enter('authorizing');
  const answer = driver.authorize(provider, attempt);
  // One-click waits without a limit, the others for at most 150 seconds. The native page is closed
  // after success and failure alike, but not by a run that is detached or ended.
  const credential = await (isOneclick ? answer : withTimeLimit(answer, authorizationLimit)).finally(
    () => run.active && run.host.closeNative(),
  );
  run.check();
  if (!credential) return 'cancelled';
  if (credential.provider !== provider) throw new ApiException(serviceCode.invalidCredential, '授权回调方式不匹配');
  // The carrier's page may stay open for any time, and its token belongs to no attempt.
  if (isOneclick && hasExpired(run.session, attempt.expiresAt)) {
    // Checked before the attempt is replaced, so an incomplete credential does not open another
    // one.
    checkCredential(credential, attempt);
    attempt = await createAttempt(run, provider, false);
  }
  return verifyAndComplete(run, attempt, credential, confirmSwitch);
}

/**
 * Gives an attempt that is unexpired and has the state or nonce its provider needs, after
 * `prepareAttempt` has checked the method and the agreements.
 */
async function createAttempt(
  run: SignInRun,
  provider: AuthProvider,
  recoverInitialSource = true,
): Promise<AuthAttempt> {
  await prepareAttempt(run, provider, '此登录方式暂未开通，请使用其他方式');
  const open = (recover: boolean) =>
    openAttempt(run, provider, { purpose: 'login' }, { recoverInitialSource: recover });
  const attempt = await open(recoverInitialSource).catch(async (error: unknown) => {
    if (!(error instanceof InitialLoginSourceInvalidException)) throw error;
    // The account that was to be verified again is gone, and the new guest must not take its place.
    if (run.expectedUserId) throw new SessionChangedException();
    // Takes a new login operation first, because `openAttempt` sends with whatever `check`
    // returns. The second opening lies outside this catch, so its failure goes to the caller.
    await run.open();
    return open(false);
  });
  if (hasExpired(run.session, attempt.expiresAt))
    throw new ApiException(serviceCode.attemptExpired, '认证已过期，请重新登录');
  // Without a state `echoesState` would refuse the credential later, so this fails before the
  // reader is sent to authorize.
  const lacksState = (provider === 'apple' || provider === 'wechat') && !attempt.state;
  if (lacksState || (provider === 'apple' && !attempt.nonce)) throw new ApiException(-1, '认证参数不完整');
  return attempt;
}

async function verifyAndComplete(
  run: SignInRun,
  attempt: AuthAttempt,
  credential: AuthCredential,
  confirmSwitch: ConfirmSwitch,
): Promise<AuthOutcome> {
  await run.consent.ensureCurrent(run.check);
  // The attempt may have been opened long before, as when the reader was slow to type the SMS
  // code.
  if (hasExpired(run.session, attempt.expiresAt))
    throw new ApiException(serviceCode.attemptExpired, '验证码或授权已过期，请重新获取');
  checkCredential(credential, attempt);
  run.enter('verifying');
  const verification = await verifyAttempt(run, attempt, credential);
  const decision = verification && decisionOn(verification, run);
  if (!decision) throw new ApiException(-1, '登录核验响应不匹配或已过期');
  if (decision === 'confirm_switch' && !(await askToSwitch(run, confirmSwitch, verification.displayHint))) {
    return 'cancelled';
  }
  const body = { ...new IdentityTicket(attempt, verification).body, decision };
  // The key is made once per request, so sending this same object again repeats the key.
  const request = { method: 'POST', path: '/auth/complete', body, idempotencyKey: crypto.randomUUID() } as const;
  return completeSignIn(run, request, decision);
}

/** Refuses here what the session would refuse later: by then the service would have made an account. */
function decisionOn({ disposition }: AuthVerification, run: SignInRun): LoginDecision | undefined {
  if (disposition === 'bind_current' || disposition === 'reauth_current') return undefined;
  if (disposition === 'login_existing') return disposition;
  // Comes after 'login_existing', which may still be the expected account and is compared by id
  // once the tokens arrive.
  if (run.expectedUserId) throw wrongAccount();
  if (disposition === 'account_switch_required') return 'confirm_switch';
  // What is left is accepted only for a guest; otherwise the missing decision makes
  // `verifyAndComplete` throw.
  return run.session.status === 'guest' ? disposition : undefined;
}

async function askToSwitch(run: SignInRun, confirmSwitch: ConfirmSwitch, hint: string): Promise<boolean> {
  run.enter('confirmation');
  const confirmed = await confirmSwitch(hint);
  // A yes that arrives after the run was overtaken throws here instead of counting.
  run.check();
  return confirmed;
}

/**
 * Fields must match the provider's keys exactly and be non-empty: for 'phoneSms', a phone with an
 * empty code fails, and so does an extra third field.
 */
function checkCredential(credential: AuthCredential, attempt: AuthAttempt): void {
  if (!hasItsFields(credential) || !echoesState(credential, attempt))
    throw new ApiException(serviceCode.invalidCredential, '授权回调参数不匹配');
}
