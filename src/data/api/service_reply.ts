import { parseIsoTime } from '../../common/format/iso_time.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asInt, asObject, decodeJson } from '../../common/json_values.ts';
import { ApiException, UnreadableReply } from './api_exception.ts';
import type { HttpResponse } from './http_response.ts';

/** The `data` of a service reply. A refusal throws an `ApiException`, another's reply an `UnreadableReply`. */
export async function readServiceData(response: HttpResponse, refusal?: string): Promise<unknown> {
  const { status } = response;
  const reply = asObject(decodeServiceJson(await response.text()));
  if (!reply) throw new UnreadableReply(status);
  if (status === 200 && readCode(reply, status) === 0) return reply['data'];
  throw readRefusal(reply, response, refusal);
}

/** The exception that a reply other than success stands for. */
export function readRefusal(
  reply: JsonObject,
  { status, headers }: HttpResponse,
  refusal = `请求失败（HTTP ${status}）`,
): ApiException {
  const code = readCode(reply, status);
  const details = asObject(reply['data']) ?? {};
  const { reason, retry_after: retryAfter, phone_change_available_at: phoneChange } = details;
  const wait = headers.get('retry-after') ?? retryAfter;
  const message = reply['message'];
  return new ApiException(code, typeof message === 'string' ? message : refusal, {
    status,
    retryAfterSeconds: /^\d+$/.test(String(wait)) ? asInt(wait) : undefined,
    reason: typeof reason === 'string' ? reason : undefined,
    phoneChangeAvailableAt: typeof phoneChange === 'string' ? parseIsoTime(phoneChange) : undefined,
    details,
  });
}

function readCode({ code }: JsonObject, status: number): number {
  return typeof code === 'number' ? Math.trunc(code) : status;
}

const textsAndNumbers = /"[^"\\]*(?:\\.[^"\\]*)*"|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/g;

/**
 * Reads the service's JSON; undefined when it is none. The service's ids can be larger than a number holds exactly,
 * so integers of 16 and more digits arrive as texts.
 */
export function decodeServiceJson(text: string): unknown {
  if (!/\d{16}/.test(text)) return decodeJson(text);
  return decodeJson(text.replace(textsAndNumbers, (part) => (/^-?\d{16,}$/.test(part) ? `"${part}"` : part)));
}
