/*
 * Runs a search on the book's worker and turns its stream of batches, progress and end into engine
 * events. Starting a search replaces the running one, and events from a replaced or cancelled
 * stream are no longer passed on.
 */
import type { EventStream } from '../../../common/async/event_stream.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import type { SearchEvent } from '../../worker/book_jobs.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';

/** Searches the open book and passes on what the newest search finds. */
export class BookSearch {
  /**
   * Searches are told apart by their stream, not their id, so two with the same id don't mix.
   */
  private _running: { readonly id: number; readonly stream: EventStream<SearchEvent> } | undefined;

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
  ) {}

  start(query: string, id: number): void {
    this._running?.stream.cancel();
    const stream = this._book.worker.search(query, id);
    this._running = { id, stream };
    void this._passOn(stream);
  }

  cancel(): void {
    if (!this._running) return;
    this._running.stream.cancel();
    this._book.worker.cancelSearch(this._running.id);
    // With this cleared, the loop in `_passOn` stops at its next event, and a cancelled search
    // sends no `searchDone`.
    this._running = undefined;
  }

  private async _passOn(stream: EventStream<SearchEvent>): Promise<void> {
    const { events } = this._context;
    try {
      for await (const event of stream) {
        if (this._running?.stream !== stream) return;
        const searchId = event.id;
        if (event.kind === 'batch') events.emit({ kind: 'searchResult', searchId, results: event.results });
        if (event.kind === 'progress') {
          events.emit({ kind: 'searchProgress', searchId, searched: event.done, total: event.total });
        }
        if (event.kind === 'done') events.emit({ kind: 'searchDone', searchId, truncated: event.truncated });
      }
    } catch (error) {
      debugLog(`Search: ${describeError(error)}`);
      // A failed search still ends with `searchDone`, so listeners aren't left waiting, but only
      // if it is the newest.
      const id = this._running?.stream === stream ? this._running.id : undefined;
      if (id !== undefined) events.emit({ kind: 'searchDone', searchId: id, truncated: false });
    }
  }
}
