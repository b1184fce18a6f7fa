import type { RecordStorage } from '../records/record_owner.ts';
import type { SessionManager } from '../session/session_manager.ts';
import { HttpBookmarkStore } from './http_bookmark_store.ts';
import { LocalBookmarkStore } from './local_bookmark_store.ts';

/** The service's store when the catalogue has the book, which whoever asks disposes; else the device's. */
export function resolveBookmarkStore(
  catalogueId: string | undefined,
  storage: RecordStorage,
  session?: SessionManager,
): LocalBookmarkStore | HttpBookmarkStore {
  return catalogueId === undefined || !session
    ? new LocalBookmarkStore(storage, session)
    : new HttpBookmarkStore(session);
}
