import { debugLog, describeError } from '../../common/debug_log.ts';
import { LocationsCache, locationsKeyStart } from '../../engine/reader/caches/locations_cache.ts';
import { WholeBookPagesCache } from '../../engine/reader/caches/whole_book_pages_cache.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import type { Records } from '../../platform/storage/records.ts';
import type { LibraryState } from './library_state.ts';

/** Clears away what the reader has worked out and stored about the library's books. */
export class BookTables {
  private readonly _locations: LocationsCache;

  constructor(
    records: Records,
    private readonly _preferences: Preferences,
  ) {
    this._locations = new LocationsCache(records);
  }

  /** For a book that gets another text: places and page counts of the old one would lead astray. */
  async forget(id: string): Promise<void> {
    WholeBookPagesCache.clearMemory();
    await this._locations.remove(id);
    await this._removePreferences(`reader_pages_${id}_`);
  }

  /** Removes the locations of books that have no file on the device. What stays goes with the next book. */
  async dropUnlisted({ downloads, entries }: LibraryState): Promise<void> {
    await this._locations.keepOnly([...downloads.keys(), ...entries.map(({ id }) => id)]).catch(logFailure);
  }

  /** Earlier versions kept locations in the preferences, which are read whole at each start. */
  async dropOutdated(): Promise<void> {
    await this._removePreferences(locationsKeyStart).catch(logFailure);
  }

  private async _removePreferences(keyStart: string): Promise<void> {
    const keys = this._preferences.keys().filter((key) => key.startsWith(keyStart));
    if (keys.length > 0) await this._preferences.setAll(Object.fromEntries(keys.map((key) => [key, undefined])));
  }
}

function logFailure(error: unknown): void {
  debugLog(`Tables of books were not removed: ${describeError(error)}`);
}
