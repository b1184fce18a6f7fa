/*
 * Captures a signed-in session, fetches the service's record of the Apple credential behind it,
 * and can end that session with the two in hand. The capture comes first, since both later calls
 * need it, and the fetched context goes into the last. The captured scope is checked around the
 * awaits, so that an answer about one session isn't applied to another that has since taken its
 * place.
 */
import { debugLog, describeError } from '../../common/debug_log.ts';
import { FormatError } from '../../common/errors.ts';
import { asObject } from '../../common/json_values.ts';
import { ApiException, isRefusal } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import { accountRequest } from './account_calls.ts';
import { hasOnlyKeys, isDecimalId, isIntegerIn, isUuid, timeOf } from './reply_fields.ts';
import type { SessionManager } from './session_manager.ts';
import type { SessionScope } from './session_scope.ts';
import { sendWithToken } from './token_request.ts';

/** The signed-in session that a check is about; it holds as long as its scope. */
export interface AppleCredentialCheck {
  readonly scope: SessionScope;
  readonly sessionId: string;
  readonly accessToken: string;
}

/** The service's record of the Apple credential that a session came from. */
export interface AppleCredentialContext {
  readonly identityId: string;
  readonly userIdentifier: string;
  readonly credentialGeneration: number;
  readonly authorizedAt: string;
}

export function captureAppleCredentialCheck(session: SessionManager): AppleCredentialCheck | undefined {
  if (session.disposed || session.status !== 'authed') return undefined;
  // The `!` relies on the status test above: an `authed` session is taken to hold tokens.
  const { sessionId, accessToken } = session.tokens!.pair;
  return { scope: session.scope, sessionId, accessToken };
}

/** None for a session that did not come from Apple. */
export async function fetchAppleCredentialContext(
  session: SessionManager,
  check: AppleCredentialCheck,
): Promise<AppleCredentialContext | undefined> {
  check.scope.check(session);
  const data = await accountRequest(session, { method: 'GET', path: '/me/apple-credential' });
  // The session may have changed while the request was under way, and a reply for the former one
  // must not be read as the present one's.
  check.scope.check(session);
  const json = asObject(data['apple']);
  // An explicit null is the valid answer for no Apple credential. A missing key or a value of
  // another kind is an error, so a malformed reply can't pass for "not from Apple".
  if (!hasOnlyKeys(data, ['apple']) || (!json && data['apple'] !== null))
    throw new FormatError('Apple 凭据响应格式错误');
  if (!json) return undefined;

  const { user_id: userId, session_id: sessionId, identity_id: identityId, user_identifier: userIdentifier } = json;
  const { credential_generation: credentialGeneration, authorized_at: authorizedAt } = json;
  // The count of six refuses an extra field, while a missing one fails its own test. The time must
  // be in UTC: one that ends in `+08:00` is refused.
  const valid =
    Object.keys(json).length === 6 &&
    isDecimalId(userId) &&
    isUuid(sessionId) &&
    isDecimalId(identityId) &&
    typeof userIdentifier === 'string' &&
    /^[!-~]{1,511}$/.test(userIdentifier) &&
    isIntegerIn(credentialGeneration, 1) &&
    typeof authorizedAt === 'string' &&
    /^[\d-]{10}T[\d:]{8}(?:\.\d+)?(?:Z|\+00:00)$/.test(authorizedAt);
  if (!valid || !timeOf(authorizedAt)) throw new FormatError('Apple 凭据上下文格式错误');
  if (userId !== check.scope.userId || sessionId !== check.sessionId) throw new FormatError('Apple 凭据归属不一致');
  return { identityId, userIdentifier, credentialGeneration, authorizedAt };
}

/** Tells the service and drops the session, unless the service knows of a newer authorization. */
export async function invalidateAppleCredentialSession(
  session: SessionManager,
  { scope, sessionId, accessToken }: AppleCredentialCheck,
  { identityId, credentialGeneration, authorizedAt }: AppleCredentialContext,
): Promise<void> {
  scope.check(session);
  // First the mark: should the app end in between, its next start drops the session.
  if (!(await session.vault.markInvalid(sessionId, true)))
    throw new ApiException(-1, '保存登录失效状态失败，请重试登录');
  try {
    const body = { identity_id: identityId, credential_generation: credentialGeneration, authorized_at: authorizedAt };
    await sendWithToken(session, accessToken, { method: 'POST', path: '/auth/apple-credential/invalidate', body });
  } catch (error) {
    // This one refusal keeps the session, so the mark is taken back and the function ends. Any
    // other failure, such as a lost connection, is logged and the session is still dropped on this
    // device.
    if (isRefusal(error) && error.code === serviceCode.appleRevoked && error.status === 409) {
      return void (await session.vault.markInvalid(sessionId, false));
    }
    debugLog(`The service has not heard of Apple's word: ${describeError(error)}`);
  }
  // If another session has taken over meanwhile, it is left alone. When the change to a guest
  // fails, the throw comes before the mark is cleared, so the mark stays for the next start.
  if (scope.isCurrent(session) && !(await session.becomeNewGuest())) {
    throw new ApiException(-1, 'Apple 登录已失效，清理登录信息失败，请重试登录');
  }
  await session.vault.markInvalid(sessionId, false);
}
