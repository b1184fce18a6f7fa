import { clamp } from '../../../common/clamp.ts';
import type { BookLocations } from '../../worker/book_jobs.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { SessionCalls } from '../context/session_calls.ts';

/** Changes when locations are counted another way. */
const version = 'engine-v1';

/** The book's location numbers, which stay the same in every layout. Stored, else built by the book's thread. */
export class LocationTable {
  private _locations: BookLocations | undefined;
  private _tocFractions: readonly (number | undefined)[] | undefined;
  private _isRequested = false;

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _calls: SessionCalls,
  ) {}

  get locations(): BookLocations | undefined {
    return this._locations;
  }

  /** The share of the book before each entry of the contents. */
  get tocFractions(): readonly (number | undefined)[] | undefined {
    return this._tocFractions;
  }

  /** Only the first call does something; the others get what there is. */
  async request(): Promise<BookLocations | undefined> {
    if (this._isRequested) return this._locations;
    this._isRequested = true;
    const isOpen = this._context.generations.sameBook();
    const { worker, key } = this._book;
    const cache = this._context.locationsCache;
    const stored = await cache.load(key, version).catch(() => undefined);
    const locations = stored ?? (isOpen() ? await worker.buildLocations().catch(() => undefined) : undefined);
    if (!isOpen() || !locations || locations.total <= 0) return undefined;
    // A table that can't be stored is built again the next time.
    if (!stored) cache.save(key, version, locations).catch(() => undefined);
    const numbers = await worker.tocPages(locations).catch(() => undefined);
    if (!isOpen()) return undefined;
    this._locations = locations;
    const last = locations.total - 1;
    this._tocFractions =
      last < 1
        ? undefined
        : numbers?.map((number) => (number === undefined ? undefined : clamp((number - 1) / last, 0, 1)));
    this._context.events.emit({ kind: 'locationsReady', locations });
    this._calls.report();
    return locations;
  }
}
