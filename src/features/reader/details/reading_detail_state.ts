import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import type { LibraryController } from '../../../data/library/library_controller.ts';
import { ReadingDetailData } from '../../../data/reading/reading_detail_data.ts';
import type { ReadingLearningStore, RoundBook } from '../../../data/reading/reading_learning_store.ts';
import { isCatalogBook } from '../../../data/records/book_key.ts';
import type { PromptStore } from '../../../data/settings/prompt_store.ts';

/** The book as whoever opens its details knows it; empty texts and 0 for what they don't. */
export interface DetailedBook extends Omit<RoundBook, 'serverBookId'> {
  readonly author: string;
  readonly coverUrl: string;
  readonly libraryId: string | undefined;
}

export interface ReadingDetailServices {
  readonly store: ReadingLearningStore;
  readonly library: LibraryController;
  readonly promptStore: PromptStore;
}

/** Ignored: another change was under way. */
export type ChangeOutcome = 'done' | 'failed' | 'ignored';

/** The reading details of one book: its figures, the round they are narrowed to, and its status. */
export class ReadingDetailState extends ChangeNotifier {
  private readonly _load = new LatestLoad<ReadingDetailData>(() => this.notifyListeners());
  private _override: boolean | undefined;
  private _roundId: string | undefined;
  private _busy = false;

  constructor(
    private readonly _bookKey: string,
    private readonly _libraryId: string | undefined,
    private readonly _services: ReadingDetailServices,
  ) {
    super();
    void this._reload();
  }

  get data(): ReadingDetailData | undefined {
    return this._load.value;
  }

  get failed(): boolean {
    return this._load.error !== undefined;
  }

  get busy(): boolean {
    return this._busy;
  }

  get finished(): boolean {
    return this._override ?? (this._entry ?? this._newestRound)?.finishedAt !== undefined;
  }

  /** Else there is nothing to read again. */
  get isInLibrary(): boolean {
    return this._entry !== undefined;
  }

  /** None for the overview of all rounds. */
  get roundId(): string | undefined {
    return this.data?.chronologicalRounds.find(({ id }) => id === this._roundId)?.id;
  }

  readonly selectRound = (id: string | undefined): void => {
    this._roundId = id;
    this.notifyListeners();
  };

  /** The records were changed from outside, the status perhaps too. */
  refresh(): Promise<void> {
    this._override = undefined;
    return this._reload();
  }

  setFinished(finished: boolean): Promise<ChangeOutcome> {
    const { store, library } = this._services;
    return this._change(async () => {
      this._override = finished;
      this.notifyListeners();
      await store.markRoundFinished(this._bookKey, finished);
      await library.markFinished(this._resolvedLibraryId, finished);
    });
  }

  /** Begins a new round and puts the book back to its beginning. */
  reread(book: DetailedBook): Promise<ChangeOutcome> {
    const { store, library, promptStore } = this._services;
    return this._change(async () => {
      const next = this._nextRound(book);
      await store.startReread(next);
      await library.markFinished(this._resolvedLibraryId, false);
      await library.updateProgress(this._resolvedLibraryId, '', 0);
      await promptStore.clearFinishedPrompted(next.serverBookId ?? this._bookKey);
      this._override = undefined;
      this._roundId = undefined;
    });
  }

  override dispose(): void {
    this._load.dispose();
    super.dispose();
  }

  private get _entry(): LibraryBook | undefined {
    const { library } = this._services;
    return (this._libraryId ? library.byId(this._libraryId) : undefined) ?? library.byKey(this._bookKey);
  }

  private get _resolvedLibraryId(): string {
    return this._libraryId ?? this._entry?.id ?? this._bookKey;
  }

  private get _newestRound() {
    return this.data?.chronologicalRounds.at(-1);
  }

  private _nextRound({ bookKey, title, language, level, cefr, wordCount }: DetailedBook): RoundBook {
    const [entry, newest] = [this._entry, this._newestRound];
    // An entry speaks for the book also where it says "unrated".
    const known = entry ?? newest;
    return {
      bookKey,
      title,
      serverBookId: entry?.bookId ?? newest?.serverBookId ?? (isCatalogBook(bookKey) ? bookKey : undefined),
      language: language || entry?.lang || (newest?.language ?? 'en'),
      level: level || (known?.level ?? 0),
      cefr: cefr || (known?.cefr ?? ''),
      wordCount: wordCount || (known?.wordCount ?? 0),
    };
  }

  private async _change(write: () => Promise<void>): Promise<ChangeOutcome> {
    if (this._busy) return 'ignored';
    const before = this._override;
    this._busy = true;
    this.notifyListeners();
    try {
      await write();
      return 'done';
    } catch (error) {
      debugLog(`A book's status was not changed: ${describeError(error)}`);
      this._override = before;
      return 'failed';
    } finally {
      this._busy = false;
      // Also after a failure: a part of the change may have been stored.
      void this._reload();
    }
  }

  private async _reload(): Promise<void> {
    if (!this.disposed) await this._load.load(() => ReadingDetailData.load(this._services.store, this._bookKey));
  }
}
