import type { JsonObject } from '../../common/json_values.ts';
import { asInt, asObject } from '../../common/json_values.ts';
import { ApiException, isRefusal, SessionChangedException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import { readServiceData } from '../api/service_reply.ts';
import { AuthIdentities } from './auth_identities.ts';
import type { LoginDevice } from './login_devices.ts';
import { DeviceList } from './login_devices.ts';
import { identityFlowRequest, leaveGoneSession } from './login_requests.ts';
import type { LoginSessionOperation, SessionManager } from './session_manager.ts';
import type { TokenRequest } from './token_request.ts';
import { httpRequest, isSessionGone, sendWithToken } from './token_request.ts';
import { MeProfile } from './user_profile.ts';

/** What goes with the account, by the service's count. */
export interface DeletionPreview {
  readonly vocabCount: number;
  readonly bookCount: number;
}

export interface DeviceMutation {
  /** None stands for every device but this one. */
  readonly target: LoginDevice | undefined;
  readonly idempotencyKey: string;
  readonly operation: LoginSessionOperation;
  readonly proof: string;
  readonly version: number;
}

export function fetchMe(session: SessionManager): Promise<MeProfile> {
  return requestProfile(session, { method: 'GET', path: '/me' });
}

export async function updateNickname(session: SessionManager, name: string): Promise<MeProfile> {
  await requireAccount(session, '请先登录');
  return requestProfile(session, { method: 'PATCH', path: '/me/profile', body: { nickname: name.trim() } });
}

export async function fetchIdentities(session: SessionManager): Promise<AuthIdentities> {
  await requireAccount(session);
  return AuthIdentities.fromJson(await accountRequest(session, { method: 'GET', path: '/me/identities' }));
}

export async function fetchDevices(session: SessionManager): Promise<DeviceList> {
  await requireAccount(session);
  const data = await accountRequest(session, { method: 'GET', path: '/me/devices' });
  const list = DeviceList.fromJson(data);
  session.rememberDevicePolicy(data['policy']);
  return list;
}

/** Signs devices out. When this one is among them, the client is a new guest afterwards. */
export async function mutateDevices(session: SessionManager, mutation: DeviceMutation): Promise<void> {
  const { target, idempotencyKey, operation, proof, version } = mutation;
  try {
    await identityFlowRequest(session, operation, {
      method: target ? 'DELETE' : 'POST',
      path: `/me/devices/${target?.id ?? 'logout-others'}`,
      body: { reauth_proof: proof, version },
      idempotencyKey,
    });
  } catch (error) {
    // An earlier try whose reply was lost has ended this very session.
    if (!target?.current || !isSessionGone(error) || error.code === serviceCode.accountDeleted) throw error;
  }
  if (target?.current) await leaveSession(session);
}

export async function fetchDeletionPreview(session: SessionManager): Promise<DeletionPreview> {
  const get = (path: string) => accountRequest(session, { method: 'GET', path });
  const [{ total }, { items }] = await Promise.all([get('/vocab/stats'), get('/shelf')]);
  return { vocabCount: asInt(total), bookCount: Array.isArray(items) ? items.length : 0 };
}

/** Deletes the account of the operation, at the service and on the device; the client is a new guest afterwards. */
export async function requestDeletion(
  session: SessionManager,
  operation: LoginSessionOperation,
  proof: string,
): Promise<void> {
  session.checkLoginOperation(operation);
  const send = (request: TokenRequest) => sendWithToken(session, operation.accessToken, request);
  const saysDeleted = (error: unknown) => isRefusal(error) && error.code === serviceCode.accountDeleted;
  try {
    const { deleted } = await send({ method: 'POST', path: '/me/deletion', body: { reauth_proof: proof } });
    if (deleted !== true) throw new ApiException(-1, '注销响应错误');
  } catch (error) {
    const verdict = isRefusal(error) ? error : await send({ method: 'GET', path: '/me' }).catch((why: unknown) => why);
    if (!saysDeleted(verdict)) throw error;
  }
  if (operation.scope.isCurrent(session)) await session.leaveDeletedAccount();
}

/** Ends the session at the service, then here. Without the service's word the device stays signed in. */
export async function logout(session: SessionManager): Promise<void> {
  // Taking the newest operation voids every sign-in and identity flow under way.
  const operation = await session.beginLoginOperation(() => true);
  session.cancelLoginOperation(operation);
  const { scope, accessToken } = operation;
  let failure: unknown;
  for (let tries = 0; tries < 3; tries++) {
    failure = await sendWithToken(session, accessToken, { method: 'POST', path: '/auth/logout' }).then(
      () => undefined,
      (error: unknown) => error,
    );
    if (failure === undefined || isRefusal(failure)) break;
  }
  if (failure !== undefined && !isSessionGone(failure)) throw isRefusal(failure) ? failure : notSignedOut(failure);
  if (scope.isCurrent(session))
    return failure?.code === serviceCode.accountDeleted ? leaveGoneSession(session, failure) : leaveSession(session);
  // Another request may have met the ended session first and made the new guest already.
  if (session.disposed || session.status === 'authed') throw new SessionChangedException();
}

function notSignedOut(failure: unknown): ApiException {
  return failure instanceof ApiException && (failure.status ?? 0) >= 500
    ? new ApiException(-1, '退出失败，服务端未吊销登录，请稍后重试')
    : new ApiException(-1, '退出登录需要联网，当前仍保留本机登录状态', { reason: 'logout_network_unavailable' });
}

async function leaveSession(session: SessionManager): Promise<void> {
  if (await session.becomeNewGuest()) return;
  throw new ApiException(-1, '已退出登录，但本机的登录信息未能清除', { reason: 'logout_local_clear_failed' });
}

async function requireAccount(session: SessionManager, refusal = '请先登录正式账号'): Promise<void> {
  await session.restore();
  if (session.status !== 'authed') throw new ApiException(serviceCode.accountNeeded, refusal);
}

async function requestProfile(session: SessionManager, request: TokenRequest): Promise<MeProfile> {
  await session.restore();
  const { scope } = session;
  const me = MeProfile.fromJson(await accountRequest(session, request));
  scope.check(session);
  if (me.id !== scope.userId) throw new ApiException(-1, '用户身份响应错误');
  // A sign-up whose reply was lost has made an account of this guest. Unless that sign-up may still be finished here,
  // the device has to leave: nobody has signed in on it.
  if (session.status === 'guest' && me.accountType !== 'guest') {
    if (session.loginOpen) return MeProfile.fromJson({ id: me.id, account_type: 'guest' });
    await logout(session);
  }
  await session.rememberProfile(me);
  scope.check(session);
  return me;
}

export async function accountRequest(session: SessionManager, request: TokenRequest): Promise<JsonObject> {
  const response = await session.authenticatedResponse(session.client, (token) => httpRequest(session, token, request));
  return asObject(await readServiceData(response)) ?? {};
}
