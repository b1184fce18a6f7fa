import type { AppScope } from '../../../app/app_scope.ts';
import { Emitter } from '../../../common/async/emitter.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { listExcerpts } from '../../../data/vocab/book_excerpts.ts';
import type { OpenReading } from '../open_reading.ts';

/** Keeps the lines under the book's excerpts and notes. */
export class AnnotationMarks {
  /** The book has a new excerpt or note. */
  readonly saved = new Emitter<void>();
  private _excerptCfis: readonly string[] = [];
  /** Saved, but not listed so far: an excerpt may wait for the connection. */
  private readonly _pendingExcerptCfis = new Set<string>();
  private _noteCfis: readonly string[] = [];
  private _generation = 0;

  constructor(
    private readonly _reading: OpenReading,
    private readonly _stores: Pick<AppScope, 'excerpts' | 'vocabRepository' | 'notes'>,
  ) {}

  onExcerptSaved(cfi: string | undefined): void {
    if (!this._reading.isCurrent()) return;
    if (cfi) this._pendingExcerptCfis.add(cfi);
    this._paint();
    this.onSaved();
  }

  onSaved(): void {
    void this.refresh();
    this.saved.emit();
  }

  /** A list that can't be read keeps its lines. */
  readonly refresh = async (): Promise<void> => {
    const { bookKey } = this._reading;
    const generation = ++this._generation;
    const [excerpts, notes] = await Promise.all([
      listExcerpts(this._stores, bookKey).catch(leaveOut),
      this._stores.notes.list(bookKey).catch(leaveOut),
    ]);
    if (generation !== this._generation || !this._reading.isCurrent()) return;
    if (excerpts) this._excerptCfis = excerpts.map(({ contextCfi }) => contextCfi);
    if (notes) this._noteCfis = notes.map(({ cfi }) => cfi);
    for (const { contextCfi } of excerpts ?? []) this._pendingExcerptCfis.delete(contextCfi);
    this._paint();
  };

  private _paint(): void {
    const cfis = new Set([...this._excerptCfis, ...this._pendingExcerptCfis, ...this._noteCfis]);
    cfis.delete('');
    this._reading.engine.setAnnotationCfis([...cfis]);
  }
}

function leaveOut(error: unknown): undefined {
  debugLog(`Marks not loaded: ${describeError(error)}`);
}
