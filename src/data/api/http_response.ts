import type { RequestWatch } from './request_watch.ts';

/** The reply to one request. Its body can be read once in chunks, or as a whole as often as needed. */
export class HttpResponse {
  private _whole: Promise<Uint8Array<ArrayBuffer>> | undefined;

  constructor(
    private readonly _reply: Response,
    private readonly _watch: RequestWatch,
  ) {
    if (!_reply.body) _watch.end();
  }

  get status(): number {
    // A redirect that isn't followed shows neither its status nor its target.
    return this._reply.type === 'opaqueredirect' ? 302 : this._reply.status;
  }

  get headers(): Headers {
    return this._reply.headers;
  }

  /** The announced number of bytes; none for a compressed reply, whose announced length is another one. */
  get contentLength(): number | undefined {
    const length = this.headers.get('content-length');
    if (length === null || !/^\d+$/.test(length) || this.headers.has('content-encoding')) return undefined;
    return Number(length);
  }

  /** The body as it arrives. Leaving the loop early ends the request. */
  async *chunks(): AsyncGenerator<Uint8Array<ArrayBuffer>, void, undefined> {
    const reader = this._reply.body?.getReader();
    if (!reader) return;
    try {
      for (;;) {
        const { done, value } = await this._watch.wait(reader.read());
        if (done) return;
        yield value;
      }
    } finally {
      void reader.cancel().catch(() => {});
      this._watch.end();
    }
  }

  bytes(): Promise<Uint8Array<ArrayBuffer>> {
    return (this._whole ??= this._readWhole());
  }

  async text(): Promise<string> {
    return new TextDecoder().decode(await this.bytes());
  }

  /** Ends the request without reading the rest. */
  cancel(): void {
    void this._reply.body?.cancel().catch(() => {});
    this._watch.end();
  }

  private async _readWhole(): Promise<Uint8Array<ArrayBuffer>> {
    const chunks: Uint8Array<ArrayBuffer>[] = [];
    for await (const chunk of this.chunks()) chunks.push(chunk);
    return new Uint8Array(await new Blob(chunks).arrayBuffer());
  }
}
