/*
 * Stores each book's location table as one JSON record that carries the version it was made for,
 * and gives it back only to a caller who asks for that version. Locations are written as bare
 * triples of section, block and offset, and loading turns them back into objects.
 */
import { asObject } from '../../../common/json_values.ts';
import type { Records } from '../../../platform/storage/records.ts';
import type { BookLocations } from '../../worker/book_jobs.ts';
import { storedInteger } from './stored_numbers.ts';
import { locationsKeyStart } from './table_keys.ts';

/** Keeps the location tables of books between openings. A failed load counts as nothing stored. */
export interface LocationsCacheStore {
  load(bookKey: string, version: string): Promise<BookLocations | undefined>;
  save(bookKey: string, version: string, locations: BookLocations): Promise<void>;
}

/** Location tables in the device's records, one a book. */
export class LocationsCache implements LocationsCacheStore {
  constructor(private readonly _records: Records) {}

  async load(bookKey: string, version: string): Promise<BookLocations | undefined> {
    try {
      const text = await this._records.get(locationsKey(bookKey));
      const json = text === undefined ? undefined : asObject(JSON.parse(text));
      // Bad JSON and bad numbers throw and end in the catch below, so the caller sees them as a
      // missing table.
      return json?.['version'] === version ? locationsFromJson(json) : undefined;
    } catch {
      return undefined;
    }
  }

  async save(bookKey: string, version: string, { total, locations }: BookLocations): Promise<void> {
    if (total <= 0) return;
    const triples = locations.map(({ section, block, offset }) => [section, block, offset]);
    // The key leaves out the version, so a table of a newer version replaces the old one. A failed
    // write rejects to the caller.
    await this._records.setAll({ [locationsKey(bookKey)]: JSON.stringify({ version, total, locations: triples }) });
  }
}

function locationsKey(bookKey: string): string {
  return locationsKeyStart + bookKey;
}

function locationsFromJson(json: Readonly<Record<string, unknown>>): BookLocations | undefined {
  const total = storedInteger(json['total'] ?? 0);
  const stored = json['locations'];
  if (total <= 0 || !Array.isArray(stored)) return undefined;
  // Items of another shape are dropped while the total stays as stored; a triple with a value that
  // is no number voids the table instead.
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
