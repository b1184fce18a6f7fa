import type { Endings } from '../../common/async/endings.ts';
import { isCatalogBook } from '../records/book_key.ts';
import type { RecordStorage } from '../records/record_owner.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { BookmarkStore } from './bookmark.ts';
import { HttpBookmarkStore } from './http_bookmark_store.ts';
import { LocalBookmarkStore } from './local_bookmark_store.ts';

/** The service's store when the catalogue has the book, which whoever asks disposes; else the device's. */
export function resolveBookmarkStore(
  catalogId: string | undefined,
  storage: RecordStorage,
  session?: SessionManager,
): LocalBookmarkStore | HttpBookmarkStore {
  return catalogId === undefined || !session
    ? new LocalBookmarkStore(storage, session)
    : new HttpBookmarkStore(session);
}

/** The store for the book of this key, for as long as its user lasts. */
export function ownBookmarkStore(
  endings: Endings,
  bookKey: string,
  services: RecordStorage & { readonly session: SessionManager },
): BookmarkStore {
  const store = resolveBookmarkStore(isCatalogBook(bookKey) ? bookKey : undefined, services, services.session);
  return store instanceof HttpBookmarkStore ? endings.own(store) : store;
}
