import { clamp } from '../../common/clamp.ts';
import { StateError } from '../../common/errors.ts';
import { asObject } from '../../common/json_values.ts';
import { parseUrl } from '../../common/parse_url.ts';
import type { Files } from '../../platform/storage/files.ts';
import { ApiException, ResourceAuthorizationException } from '../api/api_exception.ts';
import type { HttpClient } from '../api/http_client.ts';
import type { HttpResponse } from '../api/http_response.ts';
import { serviceCode } from '../api/service_code.ts';
import { downloadError, sendResource } from '../session/send_resource.ts';
import { ServiceClient } from '../session/service_client.ts';
import type { SessionManager } from '../session/session_manager.ts';
import { bearer } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';
import { BookDetail, BookProgress } from './book_detail.ts';

/** "PK", with which every ZIP archive begins, and so every EPUB. */
const epubStart = [0x50, 0x4b];

/** The client of the service's books: details, reading progress and files. The reader's own edition gets none of it. */
export class HttpBookRepository {
  private readonly _service: ServiceClient;

  constructor(
    private readonly _session: SessionManager,
    private readonly _files: Files,
    private readonly _catalogEnabled: boolean,
    client?: HttpClient,
  ) {
    this._service = new ServiceClient(_session, client);
  }

  dispose(): void {
    this._service.dispose();
  }

  async getBook(id: string): Promise<BookDetail> {
    this._checkCatalog();
    return BookDetail.fromJson(asObject(await this._service.call('GET', ['books', id])) ?? {});
  }

  async getProgress(id: string): Promise<BookProgress | undefined> {
    this._checkCatalog();
    const data = asObject(await this._service.call('GET', ['progress'], { query: { book_id: id } }));
    const progress = data && BookProgress.fromJson(data);
    return progress && (progress.cfi !== '' || progress.percent > 0) ? progress : undefined;
  }

  async putProgress(id: string, cfi: string, percent: number): Promise<void> {
    this._checkCatalog();
    await this._service.call('PUT', ['progress'], { body: new BookProgress(id, cfi, percent).toJson() });
  }

  /** Downloads the book's EPUB and gives its path under the documents folder. A failure leaves an older copy alone. */
  async downloadBook(detail: BookDetail, onProgress?: (fraction: number) => void): Promise<string> {
    if (!this._catalogEnabled) throw new StateError('阅读版不提供官方书籍下载');
    if (detail.downloadUrl === '') throw new ApiException(serviceCode.invalidInput, '书籍缺少下载地址');
    const { id } = detail.book;
    if (id === '' || /^\.\.?$|[/\\]/.test(id)) throw new ApiException(serviceCode.invalidInput, '书籍编号无效');

    const scope = this._session.tokens && this._session.scope;
    const response = await this._requestFile(detail, scope);
    const { status } = response;
    if (status !== 200) {
      response.cancel();
      throw new ApiException(status, `下载失败（HTTP ${status}）`, { status });
    }
    const path = `books/${id}.epub`;
    try {
      await this._files.write('documents', path, this._wholeBook(response, scope, onProgress));
    } catch (error) {
      response.cancel();
      throw downloadError(error);
    }
    return path;
  }

  /** For covers that only the service's own readers may see. */
  readonly authHeaders = async (): Promise<Record<string, string>> => bearer(await this._session.accessToken());

  /** A path of the service as a whole address; any other address as it is. */
  readonly resolveUrl = (url: string): string =>
    parseUrl(url) ? url : (parseUrl(url, this._session.origin)?.href ?? url);

  /** An address that is no longer accepted is asked for anew, once. */
  private async _requestFile(detail: BookDetail, scope: SessionScope | undefined): Promise<HttpResponse> {
    scope?.check(this._session);
    try {
      return await sendResource(this._session, this._service.http, detail.downloadUrl);
    } catch (error) {
      if (!(error instanceof ResourceAuthorizationException)) throw error;
    }
    scope?.check(this._session);
    const { downloadUrl } = await this.getBook(detail.book.id);
    scope?.check(this._session);
    return sendResource(this._session, this._service.http, downloadUrl);
  }

  /** Throws unless a whole book has come, so that neither half of one nor a gateway's notice takes its place. */
  private async *_wholeBook(
    response: HttpResponse,
    scope: SessionScope | undefined,
    onProgress?: (fraction: number) => void,
  ): AsyncGenerator<Uint8Array> {
    const expected = response.contentLength;
    const incomplete = new ApiException(serviceCode.failed, '书籍下载不完整，请重试');
    let received = 0;
    for await (const chunk of response.chunks()) {
      if (epubStart.some((byte, i) => byte !== (chunk[i - received] ?? byte))) throw incomplete;
      received += chunk.length;
      onProgress?.(expected ? clamp(received / expected, 0, 1) : 0);
      yield chunk;
    }
    if ((expected !== undefined && received !== expected) || received < epubStart.length) throw incomplete;
    scope?.check(this._session);
  }

  private _checkCatalog(): void {
    if (!this._catalogEnabled) throw new StateError('阅读版不提供官方书库');
  }
}
