import { FormatError } from '../../common/errors.ts';
import { asObject, decodeJson, type JsonObject } from '../../common/json_values.ts';
import { HttpClient } from '../api/http_client.ts';
import type { HttpResponse } from '../api/http_response.ts';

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

  async get(call: PublicCall, parameters?: Record<string, string>): Promise<JsonObject> {
    const query = parameters ? `?${new URLSearchParams(parameters)}` : '';
    const reply = await this._http.send({
      method: 'GET',
      url: `${this._origin}/api/public/v1${call.path}${query}`,
      timeout: call.timeout,
    });
    return readPublicData(reply, call, () => new RefusedPublicCall(call.subject, reply.status));
  }

  close(): void {
    this._http.close();
  }
}

/** The `data` of a reply. `refusal` makes the error for one that is no success, or is too long. */
export async function readPublicData(
  reply: HttpResponse,
  { subject, maxBytes }: Pick<PublicCall, 'subject' | 'maxBytes'>,
  refusal: () => Error,
): Promise<JsonObject> {
  if (reply.status !== 200) {
    reply.cancel();
    throw refusal();
  }
  const decoder = new TextDecoder('utf-8', { fatal: true });
  let text = '';
  let bytes = 0;
  for await (const chunk of reply.chunks()) {
    bytes += chunk.length;
    if (bytes > maxBytes) throw refusal();
    text += decoder.decode(chunk, { stream: true });
  }
  const envelope = asObject(decodeJson(text + decoder.decode()));
  const data = asObject(envelope?.['data']);
  if (envelope?.['code'] !== 0 || !data) throw new FormatError(`${subject}响应无效`);
  return data;
}
