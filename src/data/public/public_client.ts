import { FormatError } from '../../common/errors.ts';
import { asObject, decodeJson, type JsonObject } from '../../common/json_values.ts';
import { HttpClient } from '../api/http_client.ts';

export interface PublicCall {
  /** Under "/api/public/v1". */
  readonly path: string;
  /** What is fetched, as its errors name it. */
  readonly subject: string;
  readonly timeout: number;
  readonly maxBytes: number;
}

export class RefusedPublicCall extends FormatError {
  constructor(
    subject: string,
    readonly status: number,
  ) {
    super(`${subject}获取失败`);
  }
}

/** Fetches what the service publishes to everybody, without an account. */
export class PublicClient {
  constructor(
    private readonly _origin: string,
    private readonly _http = new HttpClient(),
  ) {}

  async get(
    { path, subject, timeout, maxBytes }: PublicCall,
    parameters?: Record<string, string>,
  ): Promise<JsonObject> {
    const query = parameters ? `?${new URLSearchParams(parameters)}` : '';
    const reply = await this._http.send({
      method: 'GET',
      url: `${this._origin}/api/public/v1${path}${query}`,
      timeout,
    });
    if (reply.status !== 200) {
      reply.cancel();
      throw new RefusedPublicCall(subject, reply.status);
    }
    const decoder = new TextDecoder('utf-8', { fatal: true });
    let text = '';
    let bytes = 0;
    for await (const chunk of reply.chunks()) {
      bytes += chunk.length;
      if (bytes > maxBytes) throw new RefusedPublicCall(subject, reply.status);
      text += decoder.decode(chunk, { stream: true });
    }
    const envelope = asObject(decodeJson(text + decoder.decode()));
    const data = asObject(envelope?.['data']);
    if (envelope?.['code'] !== 0 || !data) throw new FormatError(`${subject}响应无效`);
    return data;
  }

  close(): void {
    this._http.close();
  }
}
