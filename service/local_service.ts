import { Accounts } from './accounts.ts';
import { Attempts } from './attempts.ts';
import { Catalog } from './catalog.ts';
import { IdempotentReplies } from './idempotent_replies.ts';
import { failed } from './replies.ts';
import { ServiceState } from './service_state.ts';
import type { Trouble } from './trouble.ts';

/** One request as a call sees it. */
export interface ServiceCall {
  readonly request: Request;
  readonly url: URL;
  /** The parts of the path that the call's pattern names with ":". */
  readonly params: Readonly<Record<string, string>>;
}

export type ServiceHandler = (call: ServiceCall) => Response | Promise<Response>;

export interface LoggedRequest {
  readonly method: string;
  readonly path: string;
  /** The "x-vuna-client" header, by which a test finds its own requests; "" without one. */
  readonly client: string;
}

interface Registration {
  readonly method: string;
  readonly pattern: readonly string[];
  readonly handler: ServiceHandler;
}

/**
 * A stand-in for the online service, for development and tests. Tests call `fetch` directly, without a network;
 * the development and preview servers pass it the app's requests.
 */
export class LocalService {
  readonly accounts: Accounts;
  readonly attempts = new Attempts();
  readonly catalog: Catalog;
  private readonly _calls: Registration[] = [];
  private readonly _replies: IdempotentReplies;
  private _troubles: { readonly path: string; readonly trouble: Trouble }[] = [];
  private _log: LoggedRequest[] = [];

  constructor(readonly state = new ServiceState()) {
    this.accounts = new Accounts(state);
    this.catalog = new Catalog(state);
    this._replies = new IdempotentReplies(state, this.accounts);
  }

  get log(): readonly LoggedRequest[] {
    return this._log;
  }

  clearLog(): void {
    this._log = [];
  }

  /** Answers a call: `on('GET', '/api/app/v1/books/:id', …)`. The latest one holds, so a test can change an answer. */
  on(method: string, path: string, handler: ServiceHandler): void {
    this._calls.unshift({ method, pattern: path.split('/'), handler });
  }

  /** Lets something go wrong with the next requests to a path; "*" stands for any one part. */
  disturb(path: string, trouble: Trouble, times = 1): void {
    for (let i = 0; i < times; i++) this._troubles.push({ path, trouble });
  }

  /** Ends all trouble that is still ordered. */
  calm(): void {
    this._troubles = [];
  }

  readonly fetch = async (input: RequestInfo | URL, init?: RequestInit): Promise<Response> => {
    const request = new Request(input, init);
    const url = new URL(request.url);
    const client = request.headers.get('x-vuna-client') ?? '';
    this._log.push({ method: request.method, path: url.pathname, client });
    const answer = async () => {
      const reply = await this._replies.answer(request.clone(), (whole) => this._handle(whole, url));
      if (request.method !== 'GET') this.state.save();
      return reply;
    };
    const disturbed = this._troubles.findIndex(({ path }) => match(path.split('/'), url.pathname.split('/')));
    if (disturbed < 0) return answer();
    return this._troubles.splice(disturbed, 1)[0]!.trouble(answer, request);
  };

  private async _handle(request: Request, url: URL): Promise<Response> {
    const path = url.pathname.split('/');
    for (const { method, pattern, handler } of this._calls) {
      const params = method === request.method ? match(pattern, path) : undefined;
      if (params) return handler({ request, url, params });
    }
    return failed(404, 404, '接口不存在');
  }
}

function match(pattern: readonly string[], path: readonly string[]): Record<string, string> | undefined {
  if (pattern.length !== path.length) return undefined;
  const params: Record<string, string> = {};
  for (const [index, part] of pattern.entries()) {
    const value = path[index]!;
    if (part.startsWith(':')) params[part.slice(1)] = decodeURIComponent(value);
    else if (part !== value && part !== '*') return undefined;
  }
  return params;
}
