import type { JsonObject } from '../../common/json_values.ts';
import { ApiException, SessionChangedException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import type { AuthTokens, TokenOutcome } from './auth_tokens.ts';
import type { LoginSessionOperation, SessionManager } from './session_manager.ts';
import type { TokenRequest } from './token_request.ts';
import { isSessionGone, sendWithToken } from './token_request.ts';

/** What the app asks the service to make of a verified identity. */
export type LoginDecision = 'upgrade_guest' | 'create_registered' | 'login_existing' | 'confirm_switch';

/** The session that a sign-in started from was gone, and the client is a new guest now. */
export class InitialLoginSourceInvalidException extends ApiException {
  override readonly name = 'InitialLoginSourceInvalidException';
}

export async function loginCapabilities(session: SessionManager, platform: string): Promise<JsonObject> {
  const data = await sendWithToken(session, undefined, {
    method: 'GET',
    path: `/auth/capabilities?platform=${platform}`,
  });
  if (session.disposed) throw new SessionChangedException();
  return data;
}

/** A request of a sign-in or an identity flow; its reply counts only while that operation holds. */
export async function identityFlowRequest(
  session: SessionManager,
  operation: LoginSessionOperation,
  request: TokenRequest,
): Promise<JsonObject> {
  session.checkLoginOperation(operation);
  try {
    return await sendWithToken(session, operation.accessToken, request);
  } finally {
    session.checkLoginOperation(operation);
  }
}

export async function loginFlowRequest(
  session: SessionManager,
  operation: LoginSessionOperation,
  path: string,
  fields: JsonObject,
  { recoverInitialSource = true } = {},
): Promise<JsonObject> {
  const opensAttempt = path === '/auth/attempts';
  const body = opensAttempt ? { ...fields, ...(await session.installation()) } : fields;
  try {
    return await identityFlowRequest(session, operation, { method: 'POST', path, body });
  } catch (error) {
    if (!recoverInitialSource || !opensAttempt || body['purpose'] !== 'login' || !isSessionGone(error)) throw error;
    await leaveGoneSession(session, error);
    throw new InitialLoginSourceInvalidException(error.code, error.message, { status: 401 });
  }
}

/** Follows the service's word that it no longer knows the present session. */
export async function leaveGoneSession(session: SessionManager, { code }: ApiException): Promise<void> {
  await (code === serviceCode.accountDeleted ? session.leaveDeletedAccount() : session.becomeNewGuest());
}

const outcomesOf: Readonly<Record<LoginDecision, readonly TokenOutcome[]>> = {
  upgrade_guest: ['guest_upgraded'],
  create_registered: ['registered_created'],
  login_existing: ['existing_logged_in'],
  confirm_switch: ['account_switched', 'existing_logged_in'],
};

/** Makes the tokens the session's if they are what was asked for. `checkWanted` throws when that is no longer so. */
export async function installLoginResult(
  session: SessionManager,
  operation: LoginSessionOperation,
  tokens: AuthTokens,
  decision: LoginDecision,
  checkWanted: () => void,
): Promise<void> {
  session.checkLoginOperation(operation);
  const sameUser = tokens.user.id === operation.scope.userId;
  const fromGuest = session.status === 'guest';
  const rightUser = {
    upgrade_guest: sameUser && fromGuest,
    create_registered: fromGuest,
    login_existing: sameUser,
    confirm_switch: !sameUser,
  }[decision];
  if (!rightUser || tokens.user.accountType === 'guest' || !outcomesOf[decision].includes(tokens.outcome)) {
    throw new ApiException(-1, '登录身份响应错误');
  }
  await session.installTokens(tokens, () => {
    checkWanted();
    session.checkLoginOperation(operation);
  });
}

/** Ends a session at the service that this device doesn't hold. */
export async function revokeUninstalledLogin(session: SessionManager, { accessToken }: AuthTokens): Promise<void> {
  try {
    await sendWithToken(session, accessToken, { method: 'POST', path: '/auth/logout' });
  } catch (error) {
    if (!isSessionGone(error)) throw error;
  }
}
