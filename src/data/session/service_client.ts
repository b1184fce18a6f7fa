import { ApiException } from '../api/api_exception.ts';
import type { HttpRequest } from '../api/http_client.ts';
import { HttpClient } from '../api/http_client.ts';
import { readServiceData } from '../api/service_reply.ts';
import type { SessionManager } from './session_manager.ts';
import { bearer } from './session_manager.ts';
import type { SessionScope } from './session_scope.ts';

export interface ServiceCallOptions {
  /** Parameters that are absent or "" are left out. */
  readonly query?: Readonly<Record<string, string | number | undefined>>;
  /** A value that is sent as JSON. */
  readonly body?: unknown;
  readonly idempotencyKey?: string;
  /** Whose call it is; the present account's unless given. */
  readonly scope?: SessionScope;
  readonly timeout?: number;
  /** What a refusal is called that has no message of its own. */
  readonly refusal?: string;
}

/** Makes the account's JSON calls for one area of the app. */
export class ServiceClient {
  constructor(
    readonly session: SessionManager,
    readonly http = new HttpClient(),
  ) {}

  /** Calls `path` below "/api/app/v1" and gives the reply's data. Each part is one segment, ids as they are. */
  async call(
    method: HttpRequest['method'],
    path: readonly string[],
    options: ServiceCallOptions = {},
  ): Promise<unknown> {
    const { body, idempotencyKey, scope, timeout, refusal } = options;
    const url = `${this.session.origin}${servicePath(path, options.query)}`;
    const response = await this.session.authenticatedResponse(
      this.http,
      (token) => ({
        method,
        url,
        headers: {
          ...bearer(token),
          ...(body !== undefined && { 'Content-Type': 'application/json' }),
          ...(idempotencyKey !== undefined && { 'Idempotency-Key': idempotencyKey }),
        },
        body: body === undefined ? undefined : JSON.stringify(body),
        timeout,
      }),
      { scope },
    );
    return readServiceData(response, refusal);
  }

  dispose(): void {
    this.http.close();
  }
}

function servicePath(path: readonly string[], query: ServiceCallOptions['query'] = {}): string {
  // Such an id would address the collection above it, and a deletion all that is in there.
  if (path.some((part) => part === '' || part === '.' || part === '..')) throw new ApiException(404, '内容不存在');
  const parameters = new URLSearchParams();
  for (const [name, value] of Object.entries(query)) {
    if (value !== undefined && value !== '') parameters.set(name, String(value));
  }
  const search = `${parameters}`;
  return `/api/app/v1/${path.map(encodeURIComponent).join('/')}${search && `?${search}`}`;
}
