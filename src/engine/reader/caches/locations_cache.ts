import { asObject } from '../../../common/json_values.ts';
import type { Preferences } from '../../../platform/preferences.ts';
import type { BookLocations } from '../../worker/book_jobs.ts';
import { stableHash } from './stable_hash.ts';
import { storedInteger } from './stored_numbers.ts';

/** Keeps the location tables of books between openings. A failed load counts as nothing stored. */
export interface LocationsCacheStore {
  load(bookKey: string, version: string): Promise<BookLocations | undefined>;
  save(bookKey: string, version: string, locations: BookLocations): Promise<void>;
}

/** Location tables in the app's preferences. */
export class SharedPrefsLocationsCacheStore implements LocationsCacheStore {
  constructor(private readonly _preferences: Preferences) {}

  async load(bookKey: string, version: string): Promise<BookLocations | undefined> {
    try {
      const text = this._preferences.getString(keyOf(bookKey, version));
      const locations = text === undefined ? undefined : locationsFromJson(asObject(JSON.parse(text)));
      return locations && locations.total > 0 ? locations : undefined;
    } catch {
      return undefined;
    }
  }

  async save(bookKey: string, version: string, locations: BookLocations): Promise<void> {
    if (locations.total <= 0) return;
    const triples = locations.locations.map(({ section, block, offset }) => [section, block, offset]);
    await this._preferences.set(
      keyOf(bookKey, version),
      JSON.stringify({ total: locations.total, locations: triples }),
    );
  }
}

function keyOf(bookKey: string, version: string): string {
  return `reader_locations_${bookKey}_${stableHash(version)}`;
}

function locationsFromJson(json: Readonly<Record<string, unknown>> | undefined): BookLocations | undefined {
  const total = storedInteger(json?.['total'] ?? 0);
  const stored = json?.['locations'];
  if (total <= 0 || !Array.isArray(stored)) return undefined;
  const triples = stored.filter((item): item is unknown[] => Array.isArray(item) && item.length === 3);
  return {
    total,
    locations: triples.map(([section, block, offset]) => ({
      section: storedInteger(section),
      block: storedInteger(block),
      offset: storedInteger(offset),
    })),
  };
}
