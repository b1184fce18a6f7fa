import { serviceCode } from '../src/data/api/service_code.ts';

/** The service's reply to a call that worked. */
export function succeeded(data: unknown = null): Response {
  return Response.json({ code: 0, message: 'ok', data });
}

/** The service's reply to a call that failed; `more` adds fields beside code and message. */
export function failed(status: number, code: number, message: string, more: Record<string, unknown> = {}): Response {
  return Response.json({ code, message, ...more }, { status });
}

export const unknownBook = () => failed(404, serviceCode.unknownBook, '书目不存在或未上架');
