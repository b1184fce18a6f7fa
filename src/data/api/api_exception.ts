import { serviceCode } from './service_code.ts';

export interface ApiExceptionFields {
  /** The HTTP status of the reply; none when the failure arose on the device. */
  readonly status?: number;
  readonly retryAfterSeconds?: number;
  readonly reason?: string;
  readonly phoneChangeAvailableAt?: Date;
  readonly details?: Readonly<Record<string, unknown>>;
}

/** A service call that failed, by the service's word or by a rule on the device; the message is Chinese. */
export class ApiException extends Error {
  override readonly name: string = 'ApiException';
  readonly status: number | undefined;
  readonly retryAfterSeconds: number | undefined;
  readonly reason: string | undefined;
  readonly phoneChangeAvailableAt: Date | undefined;
  readonly details: Readonly<Record<string, unknown>>;

  constructor(
    readonly code: number,
    message: string,
    fields: ApiExceptionFields = {},
  ) {
    super(message);
    this.status = fields.status;
    this.retryAfterSeconds = fields.retryAfterSeconds;
    this.reason = fields.reason;
    this.phoneChangeAvailableAt = fields.phoneChangeAvailableAt;
    this.details = fields.details ?? {};
  }
}

/** What a call is about no longer exists. */
export function isGone(error: unknown): boolean {
  return error instanceof ApiException && (error.status ?? error.code) === 404;
}

/** The account changed under an operation; nothing of it may be shown or stored any more. */
export class SessionChangedException extends ApiException {
  override readonly name = 'SessionChangedException';

  constructor() {
    super(serviceCode.sessionChanged, '会话已切换，请重新操作');
  }
}

/** Something on the way answered in the service's place, a gateway for example; it has decided nothing. */
export class UnreadableReply extends ApiException {
  override readonly name = 'UnreadableReply';

  constructor(status: number) {
    super(status, `服务响应异常（HTTP ${status}）`, { status });
  }
}

/** The service itself has said no. After any other failure, a request that went out may have had its effect. */
export function isRefusal(error: unknown): error is ApiException {
  return error instanceof ApiException && !(error instanceof UnreadableReply) && (error.status ?? 500) < 500;
}

/** The address of a resource is no longer accepted; a fresh one may be. */
export class ResourceAuthorizationException extends ApiException {
  override readonly name = 'ResourceAuthorizationException';

  constructor(status: 401 | 403) {
    super(status, '资源访问已失效，请重试', { status });
  }
}
