import { logFailure } from '../../common/debug_log.ts';
import { bookOfTable, pagesKeyStart } from '../../engine/reader/caches/table_keys.ts';
import { WholeBookPagesCache } from '../../engine/reader/caches/whole_book_pages_cache.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import { type Records, removalOf } from '../../platform/storage/records.ts';
import type { LibraryState } from './library_state.ts';

const logNotTidied = logFailure('Tables of books were not tidied');

/** Clears away what the reader has worked out and stored about the library's books: locations and page counts. */
export class BookTables {
  constructor(
    private readonly _records: Records,
    private readonly _preferences: Preferences,
  ) {}

  /** For a book that gets another text: places and page counts of the old one would lead astray. */
  forget(id: string): Promise<void> {
    return this._remove((book) => book === id);
  }

  /** Removes the tables of books that have no file on the device. What stays goes with the next book. */
  async dropUnlisted({ downloads, entries }: LibraryState): Promise<void> {
    const listed = new Set([...downloads.keys(), ...entries.map(({ id }) => id)]);
    await this._remove((book) => !listed.has(book)).catch(logNotTidied);
  }

  /** Earlier versions kept the tables in the preferences, which are read whole at each start. */
  async takeOverOlder(state: LibraryState): Promise<void> {
    const keys = this._preferences.keys().filter((key) => bookOfTable(key) !== undefined);
    if (keys.length === 0) return;
    // Only page counts have kept their form. What doesn't arrive is worked out again.
    const pages = keys
      .filter((key) => key.startsWith(pagesKeyStart))
      .map((key) => [key, this._preferences.getString(key)]);
    await this._records.setAll(Object.fromEntries(pages)).catch(logNotTidied);
    await this._preferences.setAll(removalOf(keys)).catch(logNotTidied);
    await this.dropUnlisted(state);
  }

  private async _remove(goes: (book: string) => boolean): Promise<void> {
    WholeBookPagesCache.clearMemory();
    const keys = (await this._records.keys()).filter((key) => {
      const book = bookOfTable(key);
      return book !== undefined && goes(book);
    });
    if (keys.length > 0) await this._records.setAll(removalOf(keys));
  }
}
