import { debugLog, describeError } from '../../../common/debug_log.ts';
import type { HttpCatalogRepository } from '../../catalog/catalog_repository.ts';
import type { LibraryContext } from '../library_context.ts';
import type { LibraryOperation } from '../library_owner.ts';
import type { ReadingCacheEntry } from '../reading_cache_entry.ts';
import { isUnknownBook, type PositionUpload } from './position_upload.ts';
import { ShelfQueue } from './shelf_queue.ts';

const retryPause = 5000;

/**
 * Brings the device's shelf and the service's together: sends what was changed here, then takes the service's shelf
 * over. In the local library it only stores again what could not be stored.
 */
export class ShelfSync {
  private readonly _queue: ShelfQueue | undefined;
  /** Finished marks that the service refused for good: by book, the time of the mark. */
  private readonly _refusedMarks = new Map<string, Date | undefined>();
  private _run: Promise<boolean> | undefined;
  private _again = false;
  private _timer: ReturnType<typeof setInterval> | undefined;

  constructor(
    private readonly _context: LibraryContext,
    private readonly _catalog: HttpCatalogRepository | undefined,
    private readonly _upload: PositionUpload,
  ) {
    this._queue = _catalog && new ShelfQueue(_context, _catalog);
  }

  /** True when nothing is left to send or to store. A call during a run has it go around once more. */
  readonly sync = (): Promise<boolean> => {
    const { owner } = this._context;
    // An account that comes brings its library, which then syncs by itself.
    if (owner.id === undefined) return owner.seekAccount().then(() => false);
    this._again = true;
    if (this._run) return this._run;
    const run = this._syncUntilQuiet(owner.operation()).finally(() => {
      if (this._run === run) this._run = undefined;
      this.armRetry();
    });
    this._run = run;
    return run;
  };

  /** Keeps a timer for as long as something is left to send or to store. */
  armRetry(): void {
    const { owner, state, storage } = this._context;
    if (owner.id !== undefined && (state.pendingOps.length > 0 || storage.unsaved)) {
      this._timer ??= setInterval(() => void (this._run ?? this.sync()), retryPause);
    } else {
      this._stopTimer();
    }
  }

  /** For another account; this one's changes wait in its records. */
  stop(): void {
    this._stopTimer();
    this._run = undefined;
  }

  private async _syncUntilQuiet(operation: LibraryOperation): Promise<boolean> {
    const { state, storage } = this._context;
    do {
      this._again = false;
      if (!(await this._syncOnce(operation))) return false;
    } while (this._again);
    return state.pendingOps.length === 0 && !storage.unsaved;
  }

  /** False when it was held up, so that going around again at once is of no use. */
  private async _syncOnce(operation: LibraryOperation): Promise<boolean> {
    const { owner, storage } = this._context;
    if (!operation.isCurrent || !owner.isRestored) return false;
    if (storage.unsaved) await this._context.save();
    if (!operation.isCurrent) return false;
    if (this._context.localLibrary) return !storage.unsaved;
    void this._upload.flush();
    if (!this._catalog || !(await this._queue!.send(operation))) return false;
    await this._takeShelf(this._catalog, operation);
    if (!operation.isCurrent) return false;
    await this._sendFinished(this._catalog, operation);
    return operation.isCurrent;
  }

  private async _takeShelf(catalog: HttpCatalogRepository, operation: LibraryOperation): Promise<void> {
    const { state } = this._context;
    const before = state.snapshot;
    let shelf;
    try {
      shelf = await catalog.fetchShelf();
    } catch (error) {
      debugLog(`The shelf was not fetched: ${describeError(error)}`);
      return;
    }
    if (!operation.isCurrent) return;
    // What was changed here meanwhile isn't in this shelf yet.
    if (state.pendingOps.length > 0 || state.snapshot !== before) {
      this._again = true;
      return;
    }
    state.installShelf(shelf);
    this._context.changed();
    await this._context.save();
  }

  private async _sendFinished(catalog: HttpCatalogRepository, operation: LibraryOperation): Promise<void> {
    const { state } = this._context;
    const refused = this._refusedMarks;
    const isRefused = ({ id, finishedAt }: ReadingCacheEntry) => refused.has(id) && refused.get(id) === finishedAt;
    const next = () => [...state.readings.values()].find((reading) => reading.finishedPending && !isRefused(reading));
    for (let reading = next(); reading; reading = next()) {
      const { id, finishedAt } = reading;
      try {
        const confirmed = await catalog.setFinished(id, finishedAt !== undefined);
        if (!operation.isCurrent) return;
        const now = state.reading(id);
        // A mark that was changed meanwhile goes out next.
        if (now.finishedAt !== finishedAt) continue;
        state.putReading(now.copyWith({ finishedPending: false, finishedAt: finishedAt && (confirmed ?? finishedAt) }));
        this._context.changed();
        await this._context.save();
      } catch (error) {
        debugLog(`A finished mark was not sent: ${describeError(error)}`);
        if (!isUnknownBook(error)) return;
        refused.set(id, finishedAt);
      }
      if (!operation.isCurrent) return;
    }
  }

  private _stopTimer(): void {
    clearInterval(this._timer);
    this._timer = undefined;
  }
}
