import { SerialQueue } from '../src/common/async/serial_queue.ts';
import { serviceCode } from '../src/data/api/service_code.ts';
import type { Accounts } from './accounts.ts';
import { failed } from './replies.ts';
import type { ServiceState } from './service_state.ts';

interface StoredReply {
  readonly request: string;
  readonly status: number;
  readonly reply: unknown;
}

/** Answers a request that comes again under its idempotency key with the first reply, and does nothing more. */
export class IdempotentReplies {
  private readonly _replies: Record<string, StoredReply>;
  /** One after the other, so that a repetition never overtakes the first. */
  private readonly _turns = new SerialQueue();

  constructor(
    state: ServiceState,
    private readonly _accounts: Accounts,
  ) {
    this._replies = state.area('replies', () => ({}));
  }

  async answer(request: Request, handle: (request: Request) => Promise<Response>): Promise<Response> {
    const key = request.headers.get('idempotency-key');
    return key ? this._turns.run(() => this._answerOnce(key, request, handle)) : handle(request);
  }

  private async _answerOnce(
    key: string,
    message: Request,
    handle: (request: Request) => Promise<Response>,
  ): Promise<Response> {
    const request = `${message.method} ${message.url}\n${await message.clone().text()}`;
    const name = `${this._accounts.userOf(message) ?? ''} ${key}`;
    const earlier = this._replies[name];
    if (earlier && earlier.request !== request) return failed(409, serviceCode.keyUsed, '幂等键已用于另一请求');
    if (earlier) return Response.json(earlier.reply, { status: earlier.status });
    const reply = await handle(message);
    // A refused session or a failure of the service decides nothing: the same request may still go through.
    if (reply.status < 500 && reply.status !== 401) {
      this._replies[name] = { request, status: reply.status, reply: await reply.clone().json() };
    }
    return reply;
  }
}
