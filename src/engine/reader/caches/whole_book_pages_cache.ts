import { asObject } from '../../../common/json_values.ts';
import type { Records } from '../../../platform/storage/records.ts';
import { stableHash } from './stable_hash.ts';
import { storedInteger } from './stored_numbers.ts';
import { pagesKeyStart } from './table_keys.ts';

/** How many pages a book has in one layout. */
export interface WholeBookPages {
  readonly total: number;
  /** For each spine item, the pages before it. */
  readonly prefix: readonly number[];
}

/** Page counts of books by layout signature: in memory for this run of the app and, with records, beyond it. */
export class WholeBookPagesCache {
  private static readonly _memory = new Map<string, WholeBookPages>();

  constructor(private readonly _records?: Records) {}

  /** For a book that goes, or gets other content under the same key. */
  static clearMemory(): void {
    WholeBookPagesCache._memory.clear();
  }

  async load(bookKey: string, signature: string): Promise<WholeBookPages | undefined> {
    const known = WholeBookPagesCache._memory.get(`${bookKey}#${signature}`);
    if (known) return known;
    try {
      const text = await this._records?.get(storageKey(bookKey, signature));
      const pages = text === undefined ? undefined : pagesFromJson(asObject(JSON.parse(text)));
      if (pages) WholeBookPagesCache._memory.set(`${bookKey}#${signature}`, pages);
      return pages;
    } catch {
      return undefined;
    }
  }

  async save(bookKey: string, signature: string, pages: WholeBookPages): Promise<void> {
    if (!isUsable(pages)) return;
    WholeBookPagesCache._memory.set(`${bookKey}#${signature}`, pages);
    try {
      await this._records?.setAll({ [storageKey(bookKey, signature)]: JSON.stringify(pages) });
    } catch {
      // The count can be made again; it stays in memory for now.
    }
  }
}

function storageKey(bookKey: string, signature: string): string {
  return `${pagesKeyStart}${bookKey}_${stableHash(signature)}`;
}

function isUsable(pages: WholeBookPages): boolean {
  return pages.total > 0 && pages.prefix.length > 0;
}

function pagesFromJson(json: Readonly<Record<string, unknown>> | undefined): WholeBookPages | undefined {
  const prefix = json?.['prefix'];
  if (!Array.isArray(prefix)) return undefined;
  const pages = { total: storedInteger(json?.['total'] ?? 0), prefix: prefix.map(storedInteger) };
  return isUsable(pages) ? pages : undefined;
}
