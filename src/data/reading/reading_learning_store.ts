import { debugLog, describeError } from '../../common/debug_log.ts';
import { dayKey } from '../../common/format/format_date.ts';
import type { ReadingTextRange } from '../../engine/reader/context/reading_text_range.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import { SessionChangedException } from '../api/api_exception.ts';
import type { HttpClient } from '../api/http_client.ts';
import { isCatalogBook, isImportedBook } from '../records/book_key.ts';
import { guestData } from '../records/guest_data.ts';
import type { RecordStorage } from '../records/record_owner.ts';
import { RecordOwner } from '../records/record_owner.ts';
import { ServiceClient } from '../session/service_client.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';
import type { BookRecords } from './book_records.ts';
import { oldestFirst, type ReadingMetricDay } from './reading_metric_day.ts';
import { ReadingPull } from './reading_pull.ts';
import type { ReadText } from './reading_ranges.ts';
import { isValidRange } from './reading_ranges.ts';
import { deviceId, deviceKey, ReadingRecords } from './reading_records.ts';
import { newestFirst, ReadingRound } from './reading_round.ts';
import type { SecondsByDay } from './reading_time.ts';
import { olderReadingDays, readingDaysByBook, sumReadingTime } from './reading_time.ts';
import { ReadingUpload } from './reading_upload.ts';

/** What a round remembers of its book; empty texts and 0 where the caller doesn't know. */
export interface RoundBook {
  /** The catalogue's id, or the library's for an imported book. */
  readonly bookKey: string;
  readonly serverBookId: string | undefined;
  readonly title: string;
  readonly language: string;
  readonly level: number;
  readonly cefr: string;
  readonly wordCount: number;
}

export type LookupGranularity = 'word' | 'sentence' | 'paragraph';

export interface ReadingLearningOptions {
  /** Imported books only, and never a word to the service. */
  readonly localOnly: boolean;
  readonly session: SessionManager;
  readonly storage: RecordStorage;
  readonly client?: HttpClient;
}

/**
 * What was read and looked up, round by round: a round is one pass through a book, and the newest one of a book is the
 * one that reading adds to. Each screen has a store of its own and disposes it; they work on the same records.
 */
export class ReadingLearningStore {
  readonly localOnly: boolean;
  private readonly _session: SessionManager;
  private readonly _storage: RecordStorage;
  private readonly _service: ServiceClient;
  private readonly _upload: ReadingUpload;
  private readonly _pull: ReadingPull;
  private _cloudSyncFailed = false;

  constructor({ localOnly, session, storage, client }: ReadingLearningOptions) {
    this.localOnly = localOnly;
    this._session = session;
    this._storage = storage;
    this._service = new ServiceClient(session, client);
    this._upload = new ReadingUpload(storage, this._service);
    this._pull = new ReadingPull(storage, this._service);
  }

  /** Lets `hasGuestDataSync` answer; before that it knows of nothing. */
  static cachePrefs(preferences: Preferences): void {
    guestData.cachePrefs(preferences);
  }

  /** Remembers until the app ends whether an owner has words, also those that only the service holds. */
  static markOwnerHasVocab(owner: string | undefined, has: boolean): void {
    guestData.markOwnerHasVocab(owner, has);
  }

  static hasGuestDataSync(owner: string | undefined): boolean {
    return guestData.has(owner);
  }

  /** The last `listRounds` shows this device's rounds only, because the service could not be asked. */
  get cloudSyncFailed(): boolean {
    return this._cloudSyncFailed;
  }

  dispose(): void {
    this._service.dispose();
  }

  // Recording

  /** The book's present round, begun now if there is none. What the caller knows better about the book is kept. */
  ensureRound(book: RoundBook): Promise<ReadingRound> {
    return this._begin(book, { reread: false });
  }

  /** Ends the present round, if it is still open, and begins another. */
  startReread(book: RoundBook): Promise<ReadingRound> {
    return this._begin(book, { reread: true });
  }

  /** Adds text that was on the screen, and the seconds that it was. */
  recordRead(bookKey: string, ranges: readonly ReadingTextRange[], seconds: number): Promise<void> {
    return this._record(bookKey, { readRanges: ranges, translationRanges: [] }, ({ activeSeconds }) => ({
      activeSeconds: activeSeconds + Math.max(seconds, 0),
    }));
  }

  /** Adds text that was translated, and counts one lookup if there is any. */
  recordTranslation(
    bookKey: string,
    ranges: readonly ReadingTextRange[],
    granularity: LookupGranularity,
  ): Promise<void> {
    const counter = `${granularity}Lookups` as const;
    const looked = ranges.some(isValidRange) ? 1 : 0;
    return this._record(bookKey, { readRanges: [], translationRanges: ranges }, (round) => ({
      [counter]: round[counter] + looked,
    }));
  }

  /** Marks the book's present round as finished or open again. The service isn't told: it keeps no such mark. */
  async markRoundFinished(bookKey: string, finished: boolean): Promise<void> {
    const records = this._recordsOf(await this._owner());
    await records.edit(bookKey, (book) => {
      const [round] = book.rounds;
      if (round) book.putRound(round.copyWith({ finishedAt: finished ? (round.finishedAt ?? new Date()) : undefined }));
    });
  }

  // Reading back

  /** All rounds, or those of one book, which then come with their text; the newest first. */
  async listRounds({ bookKey }: { readonly bookKey?: string } = {}): Promise<readonly ReadingRound[]> {
    const owner = await this._onlineOwner();
    const elsewhere = await this._roundsElsewhere(owner, bookKey);
    const records = this._recordsOf(owner);
    const here = await (bookKey === undefined ? records.allRounds() : records.roundsWithText(bookKey));
    // This device knows its own rounds best.
    const rounds = new Map([...elsewhere, ...here].map((round) => [round.identity, round]));
    const isShown = (round: ReadingRound) =>
      (bookKey === undefined || round.bookKey === bookKey) && (!this.localOnly || isImportedBook(round.bookKey));
    return newestFirst([...rounds.values()].filter(isShown));
  }

  /** The metric days of all books or of some, the oldest first. */
  async listMetricDays(books?: ReadonlySet<string>): Promise<readonly ReadingMetricDay[]> {
    const records = this._recordsOf(await this._owner());
    const days = await (books ? records.daysOf([...books]) : records.allDays());
    return oldestFirst(this.localOnly ? days.filter(({ bookKey }) => isImportedBook(bookKey)) : days);
  }

  /** The seconds read in each book on each day, on all devices of the account together. */
  async readingSecondsByBookDay(): Promise<ReadonlyMap<string, SecondsByDay>> {
    const owner = await this._owner();
    const { preferences } = this._storage;
    const device = preferences.getString(deviceKey) ?? 'local';
    const here = [...readingDaysByBook(preferences, owner.id), ...olderReadingDays(preferences, owner.id)].flatMap(
      ([bookKey, days]) => Array.from(days, ([day, seconds]) => ({ bookKey, deviceId: device, day, seconds })),
    );
    const everywhere = this.localOnly ? [] : await this._pull.knownTimeDays(owner);
    owner.check();
    return sumReadingTime([...here, ...everywhere].filter(({ bookKey }) => !this.localOnly || isImportedBook(bookKey)));
  }

  /** Sends what the account's devices share; nothing in the edition that keeps everything on the device. */
  async flush(scope?: SessionScope): Promise<void> {
    if (this.localOnly) return;
    const owner = scope ? RecordOwner.of(this._session, scope) : await this._onlineOwner();
    owner?.check();
    if (owner) await this._upload.run(owner);
  }

  private _recordsOf(owner: RecordOwner): ReadingRecords {
    return new ReadingRecords(this._storage, owner);
  }

  private _owner(): Promise<RecordOwner> {
    return RecordOwner.ofDevice(this._session);
  }

  /** The same owner, for work that may ask the service and so ends with the account's tokens. */
  private _onlineOwner(): Promise<RecordOwner> {
    return this.localOnly ? this._owner() : RecordOwner.ofAccount(this._session);
  }

  private async _begin(details: RoundBook, { reread }: { readonly reread: boolean }): Promise<ReadingRound> {
    const owner = await this._owner();
    const device = await deviceId(this._storage);
    return this._recordsOf(owner).edit(details.bookKey, (book) => {
      const [newest] = book.rounds;
      if (newest && !reread) book.putRound(newest.copyWith(knownBetter(details)));
      else this._putNewRound(book, details, device);
      return book.rounds[0]!;
    });
  }

  private _putNewRound(book: BookRecords, details: RoundBook, device: string): void {
    const [newest] = book.rounds;
    const now = new Date();
    if (newest && !newest.finishedAt) book.putRound(newest.copyWith({ finishedAt: now }));
    const serverBookId = this.localOnly ? undefined : details.serverBookId;
    const round = new ReadingRound({
      ...details,
      id: crypto.randomUUID(),
      deviceId: device,
      serverBookId,
      // After the clock was set back, reading would otherwise go on in the old round.
      startedAt: new Date(Math.max(now.getTime(), (newest?.startedAt.getTime() ?? 0) + 1)),
      updatedAt: now,
      keepsDays: true,
      pending: serverBookId !== undefined,
    });
    book.putRound(round);
  }

  private async _record(
    bookKey: string,
    text: ReadText,
    count: (round: ReadingRound) => Partial<Pick<ReadingRound, 'activeSeconds' | `${LookupGranularity}Lookups`>>,
  ): Promise<void> {
    const record = (book: BookRecords) => {
      const [newest] = book.rounds;
      if (!newest) return;
      const now = new Date();
      const round = book.cover(newest, text).copyWith({
        ...count(newest),
        updatedAt: now,
        revision: newest.revision + 1,
        pending: !this.localOnly && newest.serverBookId !== undefined,
      });
      book.putRound(round);
      book.putCounts(newest, round, dayKey(now));
    };
    await this._recordsOf(await this._owner()).edit(bookKey, record, text);
  }

  /** The account's rounds at the service, after those of this device were sent; none where the service isn't asked. */
  private async _roundsElsewhere(owner: RecordOwner, bookKey: string | undefined): Promise<readonly ReadingRound[]> {
    this._cloudSyncFailed = false;
    if (this.localOnly || (bookKey !== undefined && !isCatalogBook(bookKey))) return [];
    let rounds: readonly ReadingRound[] = [];
    try {
      await this._upload.run(owner);
      rounds = await this._pull.rounds(owner, bookKey);
      await this._pull.metricDays(owner);
      await this._pull.timeDays(owner);
    } catch (error) {
      if (error instanceof SessionChangedException) throw error;
      debugLog(`Only this device's reading is shown: ${describeError(error)}`);
      owner.check();
      this._cloudSyncFailed = true;
    }
    return rounds;
  }
}

/** What a caller tells about a book takes the place of what the round remembers; what it doesn't know leaves it. */
function knownBetter({ title, language, level, cefr, wordCount }: RoundBook): Partial<RoundBook> {
  const known = { ...(title && { title }), ...(language && { language }), ...(cefr && { cefr }) };
  return { ...known, ...(level > 0 && { level }), ...(wordCount > 0 && { wordCount }) };
}
