import { randomBytes, randomUUID } from 'node:crypto';
import type { ServiceCall, ServiceHandler } from './local_service.ts';
import { failed } from './replies.ts';
import type { ServiceState } from './service_state.ts';

interface Account {
  type: 'guest' | 'registered';
  deleted: boolean;
}

interface AccountRecords {
  accounts: Record<string, Account>;
  /** Access token to user id. */
  sessions: Record<string, string>;
}

type AccountHandler = (call: ServiceCall, userId: string) => Response | Promise<Response>;

/** The accounts of the local service, and who is behind a request. */
export class Accounts {
  private readonly _records: AccountRecords;

  constructor(private readonly _state: ServiceState) {
    this._records = _state.area('accounts', () => ({ accounts: {}, sessions: {} }));
  }

  get ids(): readonly string[] {
    return Object.keys(this._records.accounts);
  }

  /** Makes an account with one session and gives the token reply for it. */
  create(type: Account['type'], outcome: string): Record<string, unknown> {
    const id = this._state.nextId();
    this._records.accounts[id] = { type, deleted: false };
    const accessToken = `vna_${randomBytes(32).toString('base64url')}`;
    this._records.sessions[accessToken] = id;
    return {
      session_id: randomUUID(),
      token_type: 'Bearer',
      access_token: accessToken,
      outcome,
      user: { id, account_type: type, phone_verified: type === 'registered' },
    };
  }

  /** Ends every session of an account. */
  revoke(userId: string): void {
    for (const [token, id] of Object.entries(this._records.sessions)) {
      if (id === userId) delete this._records.sessions[token];
    }
  }

  delete(userId: string): void {
    this._records.accounts[userId]!.deleted = true;
  }

  /** The account behind a request, if its token is known. */
  userOf(request: Request): string | undefined {
    const token = /^Bearer (.+)$/.exec(request.headers.get('authorization') ?? '')?.[1];
    return token === undefined ? undefined : this._records.sessions[token];
  }

  /** A call that only accounts may make. */
  only(handler: AccountHandler): ServiceHandler {
    return (call) => {
      const userId = this.userOf(call.request);
      if (userId === undefined) return failed(401, 40100, '登录已失效');
      if (this._records.accounts[userId]!.deleted) return failed(401, 40103, '账号已注销');
      return handler(call, userId);
    };
  }
}
