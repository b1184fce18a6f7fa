import { HttpResponse } from './http_response.ts';
import { RequestWatch } from './request_watch.ts';

export interface HttpRequest {
  readonly method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  readonly url: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
  /** Off for other origins: a redirect then arrives as the reply. */
  readonly followRedirects?: boolean;
  /** The most milliseconds from the call to the last byte of the reply; 15,000 unless given. */
  readonly timeout?: number;
  /** The most milliseconds without a sign from the service while something is awaited. */
  readonly silence?: number;
  readonly signal?: AbortSignal;
  /** Lets a small request go out although the page is closing. */
  readonly keepalive?: boolean;
}

/**
 * Sends requests without cookies and sees that each one ends. A request that brings no reply throws a
 * `TransportError`, or the signal's reason when the caller gave it up. Whoever gets a reply reads or cancels it.
 */
export class HttpClient {
  private readonly _watches = new Set<RequestWatch>();
  private _closed = false;

  constructor(private readonly _fetch: (request: Request) => Promise<Response> = (request) => fetch(request)) {}

  async send(request: HttpRequest): Promise<HttpResponse> {
    const watch = new RequestWatch(request, () => this._watches.delete(watch));
    this._watches.add(watch);
    if (this._closed) watch.close();
    try {
      // Made outside the awaited step: a wrong address or header is a fault of the app, not of the connection.
      const message = new Request(request.url, {
        method: request.method,
        headers: request.headers,
        body: request.body,
        redirect: (request.followRedirects ?? true) ? 'follow' : 'manual',
        credentials: 'omit',
        cache: 'no-store',
        keepalive: request.keepalive,
        signal: watch.signal,
      });
      return new HttpResponse(await watch.wait(this._fetch(message)), watch);
    } catch (error) {
      watch.end();
      throw error;
    }
  }

  /** Ends every request under way; later ones fail. */
  close(): void {
    this._closed = true;
    for (const watch of [...this._watches]) watch.close();
  }
}
