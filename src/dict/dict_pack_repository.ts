import { asObject } from '../common/json_values.ts';
import { ApiException } from '../data/api/api_exception.ts';
import type { HttpClient } from '../data/api/http_client.ts';
import { downloadError, sendResource } from '../data/session/send_resource.ts';
import { ServiceClient } from '../data/session/service_client.ts';
import type { SessionManager } from '../data/session/session_manager.ts';

/** What has been read of a download so far, and its announced length; 0 when there is none. */
export type DownloadProgress = (received: number, total: number) => void;

/** The client of the service's dictionary packs, which both editions offer. */
export class HttpDictPackRepository {
  private readonly _service: ServiceClient;

  constructor(session: SessionManager, client?: HttpClient) {
    this._service = new ServiceClient(session, client);
  }

  dispose(): void {
    this._service.dispose();
  }

  async dictPacks(): Promise<readonly unknown[]> {
    const packs = asObject(await this._service.call('GET', ['dict-packs']))?.['packs'];
    return Array.isArray(packs) ? packs : [];
  }

  /** Downloads a pack into memory. */
  async downloadBytes(url: string, onProgress?: DownloadProgress): Promise<Uint8Array<ArrayBuffer>> {
    const { session, http } = this._service;
    const response = await sendResource(session, http, url);
    const { status, contentLength = 0 } = response;
    if (status !== 200) {
      response.cancel();
      throw new ApiException(status, `词典下载失败（HTTP ${status}）`, { status });
    }
    const scope = session.scope;
    const parts: Uint8Array<ArrayBuffer>[] = [];
    let received = 0;
    try {
      for await (const chunk of response.chunks()) {
        parts.push(chunk);
        received += chunk.length;
        onProgress?.(received, contentLength);
      }
    } catch (error) {
      throw downloadError(error);
    }
    scope.check(session);
    return new Uint8Array(await new Blob(parts).arrayBuffer());
  }
}
