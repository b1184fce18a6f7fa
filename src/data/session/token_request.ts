import type { JsonObject } from '../../common/json_values.ts';
import { asObject } from '../../common/json_values.ts';
import { type ApiException, isRefusal } from '../api/api_exception.ts';
import type { HttpRequest } from '../api/http_client.ts';
import { serviceCode } from '../api/service_code.ts';
import { readServiceData } from '../api/service_reply.ts';
import type { SessionManager } from './session_manager.ts';
import { bearer } from './session_manager.ts';

export interface TokenRequest {
  readonly method: HttpRequest['method'];
  /** Below "/api/app/v1". */
  readonly path: string;
  readonly body?: JsonObject;
  readonly idempotencyKey?: string;
}

const clockOffsets = new WeakMap<SessionManager, number>();

/** Sends a request with the given token, or none. Whatever the service answers, the session stays as it is. */
export async function sendWithToken(
  session: SessionManager,
  accessToken: string | undefined,
  request: TokenRequest,
): Promise<JsonObject> {
  const response = await session.client.send(httpRequest(session, accessToken, request));
  const data = await readServiceData(response);
  const answeredAt = Date.parse(response.headers.get('date') ?? '');
  if (!Number.isNaN(answeredAt)) clockOffsets.set(session, answeredAt - Date.now());
  return asObject(data) ?? {};
}

export function httpRequest(
  { origin }: SessionManager,
  accessToken: string | undefined,
  { method, path, body, idempotencyKey }: TokenRequest,
): HttpRequest {
  return {
    method,
    url: `${origin}/api/app/v1${path}`,
    headers: {
      ...(accessToken !== undefined && bearer(accessToken)),
      ...(body && { 'Content-Type': 'application/json' }),
      ...(idempotencyKey !== undefined && { 'Idempotency-Key': idempotencyKey }),
    },
    body: body && JSON.stringify(body),
    timeout: 8000,
  };
}

/** By the service's clock where its replies tell it: a phone's own may be hours off. */
export function hasExpired(session: SessionManager, expiresAt: Date): boolean {
  return expiresAt.getTime() <= Date.now() + (clockOffsets.get(session) ?? 0);
}

/** The service no longer knows the session whose token the request carried. */
export function isSessionGone(error: unknown): error is ApiException {
  return (
    isRefusal(error) &&
    error.status === 401 &&
    [401, serviceCode.notSignedIn, serviceCode.sessionChanged, serviceCode.accountDeleted].includes(error.code)
  );
}
