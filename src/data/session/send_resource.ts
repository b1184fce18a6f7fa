import { parseUrl } from '../../common/parse_url.ts';
import { ApiException, ResourceAuthorizationException, SessionChangedException } from '../api/api_exception.ts';
import type { HttpClient } from '../api/http_client.ts';
import type { HttpResponse } from '../api/http_response.ts';
import { serviceCode } from '../api/service_code.ts';
import { TransportError } from '../api/transport_error.ts';
import type { SessionManager } from './session_manager.ts';
import { bearer } from './session_manager.ts';

/** The longest pause within a download, which itself may take as long as it needs. */
const silence = 30_000;

/**
 * Requests a file of the service: a book, a dictionary, a cover. Only the service's own origin gets the reader's
 * credentials; another one gets a plain request and can't redirect it.
 */
export async function sendResource(
  session: SessionManager,
  client: HttpClient,
  address: string,
): Promise<HttpResponse> {
  const url = parseUrl(address, session.origin);
  if (!url) throw downloadFailed();
  const ownOrigin = url.origin === new URL(session.origin).origin;
  const scope = session.scope;
  let response;
  try {
    const request = { method: 'GET', url: url.href, timeout: Infinity, silence } as const;
    response = ownOrigin
      ? await session.authenticatedSend(client, (token) => ({ ...request, headers: bearer(token) }), { scope })
      : await client.send({ ...request, followRedirects: false });
  } catch (error) {
    throw downloadError(error);
  }
  if (scope.userId !== undefined && !scope.isCurrent(session)) {
    response.cancel();
    throw new SessionChangedException();
  }
  if (response.status === 401 || response.status === 403) {
    response.cancel();
    throw new ResourceAuthorizationException(response.status);
  }
  return response;
}

/** What a download that broke off throws, while its reply was awaited or read. */
export function downloadError(error: unknown): unknown {
  return error instanceof TransportError ? downloadFailed() : error;
}

function downloadFailed(): ApiException {
  return new ApiException(serviceCode.failed, '资源下载失败，请重试');
}
