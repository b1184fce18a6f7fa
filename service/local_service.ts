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
  private readonly _calls: Registration[] = [];
  private _log: LoggedRequest[] = [];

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

  readonly fetch = async (input: RequestInfo | URL, init?: RequestInit): Promise<Response> => {
    const request = new Request(input, init);
    const url = new URL(request.url);
    const client = request.headers.get('x-vuna-client') ?? '';
    this._log.push({ method: request.method, path: url.pathname, client });
    const path = url.pathname.split('/');
    for (const { method, pattern, handler } of this._calls) {
      const params = method === request.method ? match(pattern, path) : undefined;
      if (params) return handler({ request, url, params });
    }
    return failed(404, 404, '接口不存在');
  };
}

function match(pattern: readonly string[], path: readonly string[]): Record<string, string> | undefined {
  if (pattern.length !== path.length) return undefined;
  const params: Record<string, string> = {};
  for (const [index, part] of pattern.entries()) {
    const value = path[index]!;
    if (part.startsWith(':')) params[part.slice(1)] = decodeURIComponent(value);
    else if (part !== value) return undefined;
  }
  return params;
}

/** The service's reply to a call that worked. */
export function succeeded(data: unknown = null): Response {
  return Response.json({ code: 0, message: 'ok', data });
}

/** The service's reply to a call that failed; `more` adds fields beside code and message. */
export function failed(status: number, code: number, message: string, more: Record<string, unknown> = {}): Response {
  return Response.json({ code, message, ...more }, { status });
}
