import { SerialQueue } from '../../common/async/serial_queue.ts';
import { debugLog, describeError, logFailure } from '../../common/debug_log.ts';
import { decodeJson, requireObject } from '../../common/json_values.ts';
import { sum } from '../../common/sum.ts';
import type { Records } from '../../platform/storage/records.ts';
import { ReadingGuideBrowsePage } from './guide_browse_page.ts';
import { filterKey } from './guide_query.ts';

/** The record that lists the keys of the stored pages, oldest use first. Each page has a record of its own. */
const orderKey = 'vuna.reading_guide.pages.v1';
const pagePrefix = `${orderKey}.`;
const maxPages = 16;
const maxBytes = 2 * 2 ** 20;

interface CachedPage {
  readonly page: ReadingGuideBrowsePage;
  readonly text: string;
  readonly bytes: number;
  readonly persist: boolean;
}

/** The pages last used, all of one publication, in memory and on the device. */
export class GuidePageCache {
  /** Oldest use first. */
  private readonly _pages = new Map<string, CachedPage>();
  private readonly _writes = new SerialQueue();
  private _stored = new Map<string, string>();
  private _version: bigint | undefined;

  private constructor(private readonly _records: Records) {}

  /** What can't be read counts as not stored, and goes with the next write. */
  static async restore(records: Records): Promise<GuidePageCache> {
    const cache = new GuidePageCache(records);
    await cache._restore().catch(unreadable);
    return cache;
  }

  /** The page of this key, else the latest that lists the same. */
  use(wanted: string): ReadingGuideBrowsePage | undefined {
    const key = this._pages.has(wanted)
      ? wanted
      : [...this._pages.keys()].findLast((key) => filterKey(key) === filterKey(wanted));
    if (key === undefined) return undefined;
    const cached = this._pages.get(key)!;
    this._pages.delete(key);
    this._pages.set(key, cached);
    return cached.page;
  }

  /** A page of another publication, newer or older, empties the cache. Nobody waits for the write. */
  keep(key: string, page: ReadingGuideBrowsePage, text: string, { persist }: { readonly persist: boolean }): void {
    const replacesAll = page.publication.version !== this._version;
    this._add(key, page, text, persist);
    if (!persist && !replacesAll) return;
    this._writes.run(() => this._store()).catch(logFailure('Pages of the reading guide were not stored'));
  }

  private _add(key: string, page: ReadingGuideBrowsePage, text: string, persist: boolean): void {
    if (page.publication.version !== this._version) this._pages.clear();
    this._version = page.publication.version;
    const bytes = new TextEncoder().encode(text).length;
    if (bytes > maxBytes) return;
    this._pages.delete(key);
    this._pages.set(key, { page, text, bytes, persist });
    for (const oldest of this._pages.keys()) {
      const allBytes = sum([...this._pages.values()].map((cached) => cached.bytes));
      if (this._pages.size <= maxPages && allBytes <= maxBytes) return;
      this._pages.delete(oldest);
    }
  }

  private async _restore(): Promise<void> {
    for await (const [key, text] of this._records.find(pagePrefix))
      this._stored.set(key.slice(pagePrefix.length), text);
    const order = decodeJson(await this._records.get(orderKey));
    for (const key of Array.isArray(order) ? order : []) {
      const text = this._stored.get(key) ?? '';
      try {
        this._add(key, ReadingGuideBrowsePage.fromJson(requireObject(JSON.parse(text))), text, true);
      } catch (error) {
        unreadable(error);
      }
    }
  }

  private async _store(): Promise<void> {
    const texts = new Map([...this._pages].filter(([, { persist }]) => persist).map(([key, { text }]) => [key, text]));
    const changes: Record<string, string | undefined> = { [orderKey]: JSON.stringify([...texts.keys()]) };
    for (const key of [...this._stored.keys(), ...texts.keys()]) {
      if (texts.get(key) !== this._stored.get(key)) changes[pagePrefix + key] = texts.get(key);
    }
    await this._records.setAll(changes);
    this._stored = texts;
  }
}

function unreadable(error: unknown): void {
  debugLog(`A stored page of the reading guide can't be read: ${describeError(error)}`);
}
