/*
 * Carries a prepared token request through to a confirmed session: it is sent, its tokens are
 * installed, and the account is fetched before 'success' comes back. When the service answers with
 * its device limit, the reader picks a device and a new request takes the place of the refused
 * one. `run.pending` marks the stretches in which the outcome is unknown: 'sent' until the service
 * answers, 'installed' until the account is confirmed.
 */
import { ApiException, isRefusal } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import { fetchMe } from '../session/account_calls.ts';
import { AuthTokens } from '../session/auth_tokens.ts';
import { insist } from '../session/insist.ts';
import type { LoginDecision } from '../session/login_requests.ts';
import { installLoginResult, revokeUninstalledLogin } from '../session/login_requests.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';
import type { TokenRequest } from '../session/token_request.ts';
import { hasExpired, sendWithToken } from '../session/token_request.ts';
import type { AuthOutcome } from './auth_provider.ts';
import { DeviceSelection } from './auth_replies.ts';
import type { SignInRun } from './sign_in_run.ts';

export const wrongAccount = () => new ApiException(serviceCode.unproven, '请验证当前账号已绑定的登录身份');

/** Asks for the tokens, makes them the session's and has their account confirmed. The same request may come again. */
export async function completeSignIn(
  run: SignInRun,
  request: TokenRequest,
  decision: LoginDecision | undefined,
): Promise<AuthOutcome> {
  const { session, check } = run;
  await run.consent.ensureCurrent(check);
  const tokens = await requestTokens(run, request, decision);
  if (!tokens) return 'cancelled';
  try {
    // Checked inside the try, so that tokens which arrive for an overtaken run are given back by
    // the catch below.
    const operation = check();
    if (run.expectedUserId && tokens.user.id !== run.expectedUserId) throw wrongAccount();
    // A password sign-in brings no decision, so the account ids settle it: in a session of user 7,
    // tokens for user 7 give 'login_existing' and tokens for user 9 give 'confirm_switch'.
    const byPassword = tokens.user.id === operation.scope.userId ? 'login_existing' : 'confirm_switch';
    await installLoginResult(session, operation, tokens, decision ?? byPassword, check);
  } catch (error) {
    giveBack(session, tokens);
    throw error;
  }
  return confirmStatus(run, session.scope);
}

/** The login operation is over by now: installing the tokens has ended it. */
export async function confirmStatus(run: SignInRun, scope: SessionScope): Promise<AuthOutcome> {
  // Set before the steps that can throw: when the fetch fails or shows a guest, the run stays
  // 'installed' instead of looking finished.
  run.pending = { step: 'installed', scope };
  scope.check(run.session);
  run.enter('checking');
  const me = await fetchMe(run.session);
  if (me.accountType === 'guest') throw new ApiException(-1, '无法确认正式账号状态');
  run.pending = undefined;
  return 'success';
}

/** Hands the tokens over also when the run was given up meanwhile: somebody has to give them back. */
async function requestTokens(
  run: SignInRun,
  request: TokenRequest,
  decision: LoginDecision | undefined,
): Promise<AuthTokens | undefined> {
  const { accessToken } = run.check();
  run.enter('completing');
  // Dropped before sending, so `signInByCode` cannot use the same attempt a second time.
  run.smsCode = undefined;
  run.pending = { step: 'sent', request, decision };
  try {
    const reply = await sendWithToken(run.session, accessToken, request);
    run.pending = undefined;
    return AuthTokens.fromJson(reply);
  } catch (error) {
    // Without a refusal it is unknown whether the request worked, so `pending` stays 'sent'.
    if (!isRefusal(error)) throw error;
    // Had an earlier try worked, its key would have brought the same success again.
    run.pending = undefined;
    run.check();
    if (error.code !== serviceCode.deviceLimit) throw error;
    const withDevice = await chooseDevice(run, DeviceSelection.fromJson(error.details));
    return withDevice && requestTokens(run, withDevice, decision);
  }
}

/**
 * Gives the request that finishes the sign-in once a device is chosen, or none when the reader
 * gives up. The selector is looked up before the native page closes, so a missing one fails with
 * that page untouched.
 */
async function chooseDevice(run: SignInRun, selection: DeviceSelection): Promise<TokenRequest | undefined> {
  const { userId, expiresAt, devices, selectionToken, version } = selection;
  if (run.expectedUserId && userId !== run.expectedUserId) throw wrongAccount();
  if (hasExpired(run.session, expiresAt)) throw new ApiException(serviceCode.attemptExpired, '认证已过期，请重新登录');
  const select = run.host.deviceSelector();
  if (!select) throw new ApiException(serviceCode.deviceLimit, '请重新打开登录页选择退出的设备');
  await run.host.closeNative();
  run.check();
  run.enter('confirmation');
  const chosen = await select(devices);
  run.check();
  if (chosen === undefined) return undefined;
  if (!devices.some(({ id }) => id === chosen))
    throw new ApiException(serviceCode.devicesChanged, '设备列表已变化，请重新登录');
  const body = { selection_token: selectionToken, device_id: chosen, version };
  return { method: 'POST', path: '/auth/device-selection/complete', body, idempotencyKey: crypto.randomUUID() };
}

/** A session that nobody holds would keep a place among the account's devices. */
function giveBack(session: SessionManager, tokens: AuthTokens): void {
  // A refusal counts as done; other errors are passed on to `insist`. Nobody awaits this, so the
  // caller's own error is thrown at once.
  const revoke = () =>
    revokeUninstalledLogin(session, tokens).catch((error: unknown) => {
      if (!isRefusal(error)) throw error;
    });
  void insist(revoke, () => session.disposed);
}
