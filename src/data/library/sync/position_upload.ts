import { KeyedQueue } from '../../../common/async/keyed_queue.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { ApiException } from '../../api/api_exception.ts';
import { serviceCode } from '../../api/service_code.ts';
import type { HttpBookRepository } from '../book_repository.ts';
import type { LibraryContext } from '../library_context.ts';
import type { LibraryOperation } from '../library_owner.ts';
import type { ReadingCacheEntry } from '../reading_cache_entry.ts';

const pause = 5000;

/** The service's form of a position: a percentage with two decimals. */
export function percentOf(fraction: number): number {
  return Number((fraction * 100).toFixed(2));
}

/** The book isn't in the catalogue any more; nothing about it can be stored there. */
export function isUnknownBook(error: unknown): boolean {
  return (
    error instanceof ApiException &&
    (error.code === serviceCode.unknownBook || error.status === 404 || error.code === 404)
  );
}

/** Sends the account's new positions in catalogue books to the service, once reading has been quiet for 5 s. */
export class PositionUpload {
  private readonly _queue = new KeyedQueue();
  /** Positions that the service refused for good, by book. */
  private readonly _refused = new Map<string, string>();
  private _timer: ReturnType<typeof setTimeout> | undefined;
  private _run: Promise<boolean> | undefined;

  constructor(
    private readonly _context: LibraryContext,
    private readonly _repository: HttpBookRepository | undefined,
  ) {}

  /** Sets the timer if something waits; a new position starts it anew. */
  schedule({ debounce = false } = {}): void {
    if (!this._repository || this._pending.length === 0) return;
    if (debounce) this._stopTimer();
    this._timer ??= setTimeout(() => {
      this._timer = undefined;
      void this.flush();
    }, pause);
  }

  /** Sends what waits now. False while something is left. */
  flush(): Promise<boolean> {
    const { owner } = this._context;
    if (!this._repository || !owner.isRestored) return Promise.resolve(false);
    if (this._run) return this._run;
    if (this._pending.length === 0) return Promise.resolve(true);
    this._stopTimer();
    const operation = owner.operation();
    // After the last upload for the same account, which a change of accounts may have left under way.
    const run = this._queue
      .run([owner.id!], () => this._upload(operation))
      .finally(() => {
        if (this._run !== run) return;
        this._run = undefined;
        this.schedule();
      });
    this._run = run;
    return run;
  }

  /** For another account; its own positions wait in its records. */
  stop(): void {
    this._stopTimer();
    this._run = undefined;
  }

  private get _pending(): readonly ReadingCacheEntry[] {
    const waiting = [...this._context.state.readings.values()].filter(({ progressPending }) => progressPending);
    return waiting.filter((reading) => this._refused.get(reading.id) !== positionOf(reading));
  }

  private async _upload(operation: LibraryOperation): Promise<boolean> {
    if (!operation.isCurrent) return false;
    const { state } = this._context;
    const isStill = (sent: ReadingCacheEntry) => {
      const now = state.reading(sent.id);
      return now.progressPending && positionOf(now) === positionOf(sent);
    };
    for (const reading of this._pending) {
      // A newer position has a timer of its own.
      if (!isStill(reading)) continue;
      try {
        await this._repository!.putProgress(reading.id, reading.cfi, percentOf(reading.fraction));
      } catch (error) {
        debugLog(`A position was not sent: ${describeError(error)}`);
        if (!isUnknownBook(error)) return false;
        this._refused.set(reading.id, positionOf(reading));
        continue;
      }
      if (!operation.isCurrent) return false;
      if (!isStill(reading)) continue;
      state.putReading(state.reading(reading.id).copyWith({ progressPending: false }));
      if (!(await this._context.save()) || !operation.isCurrent) return false;
    }
    return this._pending.length === 0;
  }

  private _stopTimer(): void {
    clearTimeout(this._timer);
    this._timer = undefined;
  }
}

function positionOf({ cfi, fraction }: ReadingCacheEntry): string {
  return `${fraction} ${cfi}`;
}
