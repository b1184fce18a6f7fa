import type { AppScope } from '../../../app/app_scope.ts';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { logFailure } from '../../../common/debug_log.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import { ReadingLearningStore } from '../../../data/reading/reading_learning_store.ts';
import type { VocabEntry } from '../../../data/vocab/vocab_entry.ts';
import { booksByKey } from '../books_by_key.ts';
import { type VocabData, type VocabSort, vocabWord } from './vocab_list.ts';

/** All that the service is asked for; of the device's words, those that show first. */
const newestWords = 100;

export interface VocabServices extends Pick<AppScope, 'edition' | 'session' | 'vocabRepository' | 'wordActivity'> {
  readonly library: Pick<AppScope['library'], 'books'>;
}

/** The reader's words with their lookups, the filter and order over them, and the deletions under way. */
export class VocabPageState extends ChangeNotifier {
  private readonly _load = new LatestLoad<VocabData>(() => this.notifyListeners());
  private _deleting: ReadonlySet<string> = new Set();
  private _language: string | undefined;
  private _sort: VocabSort = 'latest';
  private _inSight = false;
  private _outdated = true;
  private _owner: string;

  constructor(private readonly _services: VocabServices) {
    super();
    this._owner = this._presentOwner;
    _services.session.addListener(this._sessionChanged);
  }

  get onDevice(): boolean {
    return this._services.edition === 'reader';
  }

  get data(): VocabData | undefined {
    return this._load.value;
  }

  get failed(): boolean {
    return this._load.failure !== undefined && (this.data?.partial ?? true);
  }

  /** The ids of the entries that are no longer to be shown. */
  get deleting(): ReadonlySet<string> {
    return this._deleting;
  }

  get language(): string | undefined {
    return this._language;
  }

  get sort(): VocabSort {
    return this._sort;
  }

  filterBy(language: string | undefined): void {
    this._language = language;
    this.notifyListeners();
  }

  sortBy(sort: VocabSort): void {
    this._sort = sort;
    this.notifyListeners();
  }

  /** Out of sight, loading waits: years of words would hold up the overview. */
  setInSight(inSight: boolean): void {
    this._inSight = inSight;
    if (this._outdated) void this.refresh();
  }

  readonly refresh = async (): Promise<void> => {
    this._outdated = !this._inSight;
    if (this._inSight && !this.disposed) await this._load.load((_, showMeanwhile) => this._fetch(showMeanwhile));
  };

  /** Rejects when the entry stays. */
  async delete(word: VocabEntry): Promise<void> {
    this._setDeleting([...this._deleting, word.id]);
    try {
      await this._services.vocabRepository.delete(word);
      // It must stay away also if the next load fails.
      const { data } = this;
      this._load.set(data && { ...data, words: data.words.filter(({ entry }) => entry.id !== word.id) });
    } finally {
      this._setDeleting([...this._deleting].filter((other) => other !== word.id));
      void this.refresh();
    }
  }

  override dispose(): void {
    this._services.session.removeListener(this._sessionChanged);
    this._load.dispose();
    super.dispose();
  }

  /** The device's reader stays the same when the guest session is renewed. */
  private get _presentOwner(): string {
    const { status, scope, localScope } = this._services.session;
    return this.onDevice ? `${localScope.userId}` : `${status} ${scope.userId}`;
  }

  private readonly _sessionChanged = (): void => {
    if (this._owner === this._presentOwner) return;
    this._owner = this._presentOwner;
    this._language = undefined;
    this._load.set(undefined);
    void this.refresh();
  };

  private _setDeleting(ids: readonly string[]): void {
    this._deleting = new Set(ids);
    this.notifyListeners();
  }

  private async _fetch(showMeanwhile: (data: VocabData) => void): Promise<VocabData> {
    const { session, library, vocabRepository: repository, wordActivity } = this._services;
    await repository.flushPending().catch(doWithout('sending'));
    const [entries, pending, activity] = await Promise.all([
      repository.list(newestWords),
      repository.pendingCount(),
      wordActivity.load().catch(doWithout('lookups')),
    ]);
    // The device's repository leaves this mark by itself, and for the right owner.
    if (!this.onDevice) ReadingLearningStore.markOwnerHasVocab(session.scope.userId, entries.length + pending > 0);
    const books = booksByKey(library);
    const wordsOf = (list: readonly VocabEntry[]) => list.map((entry) => vocabWord(entry, activity, books));
    const newest = {
      words: wordsOf(entries),
      partial: this.onDevice && entries.length === newestWords,
      pending,
      activity,
    };
    if (!newest.partial) return newest;
    if (!this.data) showMeanwhile(newest);
    return { ...newest, words: wordsOf(await repository.list(Infinity)), partial: false };
  }
}

function doWithout(what: string): (error: unknown) => undefined {
  return logFailure(`The words are shown without ${what}`);
}
