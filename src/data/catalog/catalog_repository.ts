/*
 * Sends the requests for the catalogue, the shelf, progress and ratings, and keeps the last
 * discover home on the device. Requests pass through `_call`, which refuses them when the
 * catalogue is disabled and otherwise leaves them to the `ServiceClient`. `_object` and `_list`
 * sit on top of it and make sure that callers get an object or an array. Catalogue data is
 * returned as plain JSON for the parsers, while the shelf calls give typed results. `discoverHome`
 * fills the cache that `cachedHome` reads without a request.
 */
import { StateError } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import type { HttpClient, HttpRequest } from '../api/http_client.ts';
import type { ShelfOp } from '../library/library_models.ts';
import { parseTime, ShelfGroupInfo, ShelfSnapshot } from '../library/library_models.ts';
import type { ServiceCallOptions } from '../session/service_client.ts';
import { ServiceClient } from '../session/service_client.ts';
import type { SessionManager } from '../session/session_manager.ts';
import { HomeCache } from './home_cache.ts';

/**
 * The fields go out as query parameters under these very names, so renaming one changes the
 * request.
 */
export interface BookQuery {
  readonly lang?: string;
  readonly level?: string;
  readonly category?: string;
  readonly author?: string;
  readonly words?: string;
  readonly sort?: string;
  readonly page: number;
  readonly facets?: boolean;
}

export interface SearchQuery {
  readonly q: string;
  readonly lang?: string;
  readonly level?: string;
  readonly category?: string;
  readonly sort?: string;
  readonly page: number;
}

/** The client of the service's catalogue and of the reader's shelf there. The reader's own edition gets none of it. */
export class HttpCatalogRepository {
  private readonly _service: ServiceClient;
  private readonly _homes: HomeCache;

  constructor(
    session: SessionManager,
    preferences: Preferences,
    private readonly _catalogEnabled: boolean,
    client?: HttpClient,
  ) {
    this._service = new ServiceClient(session, client);
    this._homes = new HomeCache(preferences);
  }

  dispose(): void {
    this._service.dispose();
  }

  // The shelf

  async fetchShelf(): Promise<ShelfSnapshot> {
    return ShelfSnapshot.fromJson(await this._object('GET', ['shelf']));
  }

  /** Gives the shelf after the changes. */
  async submitOps(operations: readonly ShelfOp[], idempotencyKey: string): Promise<ShelfSnapshot> {
    // The service wants snake_case names. The order is kept, which matters when a later operation
    // builds on an earlier one, such as adding a book and then moving it.
    const ops = operations.map(({ op, bookIds, groupId }) => ({ op, book_ids: bookIds, group_id: groupId }));
    // A caller that repeats a batch after a lost reply must pass the same key and the same
    // operations; a new key makes it a new batch.
    return ShelfSnapshot.fromJson(await this._object('POST', ['shelf', 'ops'], { body: { ops }, idempotencyKey }));
  }

  async createGroup(name: string, clientId: string): Promise<ShelfGroupInfo> {
    // An undefined field is left out of the JSON, so an empty client id isn't sent at all.
    const body = { name, client_id: clientId || undefined };
    return ShelfGroupInfo.fromJson(await this._object('POST', ['shelf', 'groups'], { body }));
  }

  async updateGroup(groupId: string, name: string): Promise<ShelfGroupInfo> {
    // The id is a path segment of its own, which lets the client escape it or refuse it. Joining
    // it into a longer text would lose that.
    return ShelfGroupInfo.fromJson(await this._object('PATCH', ['shelf', 'groups', groupId], { body: { name } }));
  }

  async deleteGroup(groupId: string): Promise<void> {
    await this._call('DELETE', ['shelf', 'groups', groupId]);
  }

  // Reading progress

  /** Gives the time at which the service counts the book as finished. */
  async setFinished(bookId: string, finished: boolean): Promise<Date | undefined> {
    const body = { book_id: bookId, finished };
    // Undefined after a book is marked as unfinished, when there is no such time.
    return parseTime((await this._object('PUT', ['progress', 'finished'], { body }))['finished_at']);
  }

  progressList({ status = 'all', page = 1, size = 20 } = {}): Promise<JsonObject> {
    return this._object('GET', ['progress', 'list'], { query: { status, page, size } });
  }

  /** The account's bookmarks in all books. */
  bookmarks(): Promise<JsonObject> {
    return this._object('GET', ['bookmarks']);
  }

  // Books

  book(id: string): Promise<JsonObject> {
    return this._object('GET', ['books', id]);
  }

  books({ facets, ...query }: BookQuery): Promise<JsonObject> {
    // `facets` is taken out of the rest because the service expects 1, not true. False becomes
    // undefined and sends no parameter.
    return this._object('GET', ['books'], { query: { ...query, size: 20, facets: facets ? 1 : undefined } });
  }

  search(query: SearchQuery): Promise<JsonObject> {
    return this._object('GET', ['search'], { query: { ...query, size: 20 } });
  }

  hot(lang: string): Promise<JsonObject> {
    return this._object('GET', ['search', 'hot'], { query: { lang } });
  }

  suggest(lang: string, q: string): Promise<JsonObject> {
    return this._object('GET', ['search', 'suggest'], { query: { q, lang } });
  }

  async searchClick(bookId: string, q: string): Promise<void> {
    await this._call('POST', ['search', 'click'], { body: { q, book_id: bookId } });
  }

  putRating(bookId: string, rating: string): Promise<JsonObject> {
    return this._object('PUT', ['books', bookId, 'rating'], { body: { rating } });
  }

  async deleteRating(bookId: string): Promise<void> {
    await this._call('DELETE', ['books', bookId, 'rating']);
  }

  // Ways into the catalogue

  author(id: string, lang: string): Promise<JsonObject> {
    return this._object('GET', ['authors', id], { query: { lang } });
  }

  authors(lang: string, page: number): Promise<JsonObject> {
    // The page size is part of the paging: page 2 starts at the 22nd author, so the size must be
    // the same for each page.
    return this._object('GET', ['authors'], { query: { lang, sort: 'hot', page, size: 21 } });
  }

  categories(lang: string): Promise<readonly unknown[]> {
    return this._list(['categories'], { query: { lang } });
  }

  collection(id: string): Promise<JsonObject> {
    return this._object('GET', ['collections', id]);
  }

  collections(lang: string, page: number): Promise<JsonObject> {
    return this._object('GET', ['collections'], { query: { lang, page, size: 20 } });
  }

  ranking(key: string, lang: string, size: number, page = 1): Promise<JsonObject> {
    return this._object('GET', ['rankings', key], { query: { lang, page, size } });
  }

  rankings(lang: string): Promise<readonly unknown[]> {
    return this._list(['rankings'], { query: { lang } });
  }

  discoverStore(lang: string): Promise<JsonObject> {
    return this._object('GET', ['discover', 'store'], { query: { lang } });
  }

  discoverRecommend(lang: string, level: number | undefined, page: number, pageSize: number): Promise<JsonObject> {
    return this._object('GET', ['discover', 'recommend'], { query: { lang, level, page, page_size: pageSize } });
  }

  /** Fetches the discover home and keeps a copy for `cachedHome`. */
  async discoverHome(lang: string, level: number | undefined, recommendSize: number): Promise<JsonObject> {
    // `_call` checks this too, but here it must come first, before the session is restored for
    // nothing.
    this._checkCatalog();
    const { session } = this._service;
    // The copy is filed under a user id, so there has to be one before the request.
    if (session.scope.userId === undefined) await session.restore();
    // Read after the restoring, then used for the request, the copy and the check, so that all
    // three concern the same reader.
    const scope = session.scope;
    const query = { lang, level, recommend_size: recommendSize };
    const home = await this._object('GET', ['discover', 'home'], { query, scope });
    // Stored before the check below: the copy belongs to the reader who asked, whoever is there by
    // now. Storing doesn't reject, so a full device can't cost the caller the home.
    await this._homes.store({ owner: scope.userId!, lang, level, size: recommendSize }, home);
    scope.check(session);
    return home;
  }

  /** The copy of the last discover home, if there is one for this reader. */
  cachedHome(lang: string, level: number | undefined, size: number): JsonObject | undefined {
    const owner = this._service.session.scope.userId;
    // Gives undefined instead of throwing when the catalogue is off or no user is known, so a page
    // can ask before anything is loaded.
    return this._catalogEnabled && owner !== undefined ? this._homes.read({ owner, lang, level, size }) : undefined;
  }

  private async _object(
    method: HttpRequest['method'],
    path: string[],
    options?: ServiceCallOptions,
  ): Promise<JsonObject> {
    // Data of another kind, null included, becomes an empty object, in which the parsers simply
    // find nothing.
    return asObject(await this._call(method, path, options)) ?? {};
  }

  private async _list(path: string[], options: ServiceCallOptions): Promise<readonly unknown[]> {
    const data = await this._call('GET', path, options);
    // The service may send the array itself or an object with it under "list". Anything else
    // counts as an empty list.
    const list = Array.isArray(data) ? data : asObject(data)?.['list'];
    return Array.isArray(list) ? list : [];
  }

  /**
   * Being async, it turns the refusal into a rejected promise, so callers need to handle errors in
   * one way only.
   */
  private async _call(method: HttpRequest['method'], path: string[], options?: ServiceCallOptions): Promise<unknown> {
    this._checkCatalog();
    return this._service.call(method, path, options);
  }

  private _checkCatalog(): void {
    if (!this._catalogEnabled) throw new StateError('阅读版不提供官方书库');
  }
}
