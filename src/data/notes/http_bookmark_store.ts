import { asObject, objectsOf } from '../../common/json_values.ts';
import { isGone } from '../api/api_exception.ts';
import type { HttpClient } from '../api/http_client.ts';
import { RecordOwner } from '../records/record_owner.ts';
import { ServiceClient } from '../session/service_client.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';
import type { BookmarkStore } from './bookmark.ts';
import { Bookmark } from './bookmark.ts';

/** Bookmarks of catalogue books, at the service. */
export class HttpBookmarkStore implements BookmarkStore {
  private readonly _service: ServiceClient;

  constructor(
    private readonly _session: SessionManager,
    client?: HttpClient,
  ) {
    this._service = new ServiceClient(_session, client);
  }

  list(bookKey: string): Promise<readonly Bookmark[]> {
    return this._list(bookKey);
  }

  async add(bookKey: string, cfi: string, label: string): Promise<Bookmark | undefined> {
    if (cfi === '') return undefined;
    const { scope } = await RecordOwner.ofAccount(this._session);
    if ((await this._list(bookKey, scope)).some((bookmark) => bookmark.cfi === cfi)) return undefined;
    const body = { book_id: bookKey, cfi, label: label || undefined };
    return Bookmark.fromJson(asObject(await this._service.call('POST', ['bookmarks'], { body, scope })) ?? {});
  }

  async remove(_bookKey: string, id: string): Promise<boolean> {
    try {
      await this._service.call('DELETE', ['bookmarks', id]);
      return true;
    } catch (error) {
      if (isGone(error)) return false;
      throw error;
    }
  }

  dispose(): void {
    this._service.dispose();
  }

  private async _list(bookKey: string, scope?: SessionScope): Promise<readonly Bookmark[]> {
    const data = await this._service.call('GET', ['bookmarks'], { query: { book_id: bookKey }, scope });
    return objectsOf(asObject(data)?.['list']).map(Bookmark.fromJson);
  }
}
