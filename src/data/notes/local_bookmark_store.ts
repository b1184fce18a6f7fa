import { debugLog, describeError } from '../../common/debug_log.ts';
import { objectsOf } from '../../common/json_values.ts';
import type { RecordChanges } from '../../platform/storage/records.ts';
import { peekRecords, readRecord } from '../records/older_form.ts';
import type { RecordStorage } from '../records/record_owner.ts';
import { RecordOwner, storeRecords } from '../records/record_owner.ts';
import { decodeStoredList, encodeStoredList } from '../records/stored_list.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { BookmarkStore } from './bookmark.ts';
import { Bookmark } from './bookmark.ts';

const refusal = '书签保存失败';

/** A book's bookmarks as they were read, and what has to be stored together with the next list. */
interface StoredBookmarks {
  readonly key: string;
  readonly bookmarks: readonly Bookmark[];
  readonly copy: RecordChanges;
}

/** Bookmarks on the device, a list for each book. A list that can't be read counts as empty; a copy of it is kept. */
export class LocalBookmarkStore implements BookmarkStore {
  constructor(
    private readonly _storage: RecordStorage,
    private readonly _session?: SessionManager,
  ) {}

  /** The newest first. */
  async list(bookKey: string): Promise<readonly Bookmark[]> {
    const bookmarks = await this._run(bookKey, async (stored) => stored.bookmarks);
    return bookmarks.toSorted((a, b) => b.createdAt.getTime() - a.createdAt.getTime());
  }

  async add(bookKey: string, cfi: string, label: string): Promise<Bookmark | undefined> {
    if (cfi === '') return undefined;
    return this._run(bookKey, async (stored) => {
      if (stored.bookmarks.some((bookmark) => bookmark.cfi === cfi)) return undefined;
      const bookmark = new Bookmark(crypto.randomUUID(), cfi, label, new Date(), bookKey);
      await this._write(stored, [...stored.bookmarks, bookmark]);
      return bookmark;
    });
  }

  async remove(bookKey: string, id: string): Promise<boolean> {
    return this._run(bookKey, async (stored) => {
      const rest = stored.bookmarks.filter((bookmark) => bookmark.id !== id);
      if (rest.length === stored.bookmarks.length) return false;
      await this._write(stored, rest);
      return true;
    });
  }

  /** The bookmarks of those books that have any. */
  async listByPrefix(bookKeys: readonly string[]): Promise<ReadonlyMap<string, readonly Bookmark[]>> {
    const owner = await RecordOwner.ofDevice(this._session);
    const keys = bookKeys.map((bookKey) => storageKey(owner, bookKey));
    const texts = await peekRecords(this._storage, storageKey(owner, ''), keys);
    owner.check();
    const lists = bookKeys.map((bookKey, index) => [bookKey, decode(keys[index]!, texts[index]).bookmarks] as const);
    return new Map(lists.filter(([, { length }]) => length > 0));
  }

  private async _run<T>(bookKey: string, step: (stored: StoredBookmarks) => Promise<T>): Promise<T> {
    const owner = await RecordOwner.ofDevice(this._session);
    const key = storageKey(owner, bookKey);
    return owner.run(`bookmarks ${bookKey}`, async () =>
      step(decode(key, await readRecord(this._storage, key, refusal))),
    );
  }

  private _write({ key, copy }: StoredBookmarks, bookmarks: readonly Bookmark[]): Promise<void> {
    const text = encodeStoredList(bookmarks.map((bookmark) => bookmark.toJson()));
    return storeRecords(this._storage.records, { ...copy, [key]: text }, refusal);
  }
}

const storageKey = (owner: RecordOwner, bookKey: string) => `vuna.bookmarks.v2.${owner.id}.${bookKey}`;

function decode(key: string, text: string | undefined): StoredBookmarks {
  try {
    const list = objectsOf(decodeStoredList(text, '书签格式无效'));
    return { key, bookmarks: list.map(Bookmark.fromJson), copy: {} };
  } catch (error) {
    debugLog(`Bookmarks can't be read: ${describeError(error)}`);
    return { key, bookmarks: [], copy: { [`${key}.unreadable.${Date.now()}`]: text } };
  }
}
