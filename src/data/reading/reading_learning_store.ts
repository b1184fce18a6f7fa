import { debugLog, describeError } from '../../common/debug_log.ts';
import type { ReadingTextRange } from '../../engine/reader/reading_text_range.ts';
import type { Preferences } from '../../platform/preferences.ts';
import { SessionChangedException } from '../api/api_exception.ts';
import type { HttpClient } from '../api/http_client.ts';
import { isCatalogueBook, isImportedBook } from '../records/book_key.ts';
import { RecordOwner } from '../records/record_owner.ts';
import { ServiceClient } from '../session/service_client.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';
import { guestData, markKept } from './guest_data.ts';
import { ReadingMetricDay } from './reading_metric_day.ts';
import { ReadingPull } from './reading_pull.ts';
import type { ReadText } from './reading_ranges.ts';
import { isValidRange } from './reading_ranges.ts';
import type { ReadingStorage } from './reading_records.ts';
import { deviceId, deviceKey, inReadingRecords } from './reading_records.ts';
import { newestFirst, ReadingRound } from './reading_round.ts';
import type { SecondsByDay } from './reading_time.ts';
import { dayKey, olderReadingDays, readingDaysByBook, sumReadingTime } from './reading_time.ts';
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
  readonly storage: ReadingStorage;
  readonly client?: HttpClient;
}

/**
 * What was read and looked up, round by round: a round is one pass through a book, and the newest one of a book is the
 * one that reading adds to. Each screen has a store of its own and disposes it; they work on the same records.
 */
export class ReadingLearningStore {
  readonly localOnly: boolean;
  private readonly _session: SessionManager;
  private readonly _storage: ReadingStorage;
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
    const owner = await this._owner();
    await inReadingRecords(this._storage, owner, async (records) => {
      const [round] = await records.roundsOf(bookKey);
      if (!round) return;
      const finishedAt = finished ? (round.finishedAt ?? new Date()) : undefined;
      await records.save({ rounds: [round.copyWith({ finishedAt })] });
    });
  }

  // Reading back

  /** All rounds, or those of one book, which then come with their text; the newest first. */
  async listRounds({ bookKey }: { readonly bookKey?: string } = {}): Promise<readonly ReadingRound[]> {
    const owner = await this._owner();
    const elsewhere = await this._roundsElsewhere(owner, bookKey);
    const here = await inReadingRecords(this._storage, owner, async (records) => {
      if (bookKey === undefined) return records.allRounds();
      return Promise.all((await records.roundsOf(bookKey)).map((round) => records.withRanges(round)));
    });
    // This device knows its own rounds best.
    const rounds = new Map([...elsewhere, ...here].map((round) => [round.identity, round]));
    const isShown = (round: ReadingRound) =>
      (bookKey === undefined || round.bookKey === bookKey) && (!this.localOnly || isImportedBook(round.bookKey));
    return newestFirst([...rounds.values()].filter(isShown));
  }

  /** The metric days of all books by day, the oldest first. */
  async listMetricDays(): Promise<readonly ReadingMetricDay[]> {
    const owner = await this._owner();
    const days = await inReadingRecords(this._storage, owner, (records) => records.allDays());
    const shown = this.localOnly ? days.filter(({ bookKey }) => isImportedBook(bookKey)) : days;
    return shown.toSorted((a, b) => (a.day < b.day ? -1 : Number(a.day > b.day)));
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
    const owner = scope ? RecordOwner.of(this._session, scope) : await this._owner();
    owner?.check();
    if (owner) await this._upload.run(owner);
  }

  private _owner(): Promise<RecordOwner> {
    return this.localOnly ? RecordOwner.ofDevice(this._session) : RecordOwner.ofAccount(this._session);
  }

  private async _begin(book: RoundBook, { reread }: { readonly reread: boolean }): Promise<ReadingRound> {
    const owner = await this._owner();
    return inReadingRecords(this._storage, owner, async (records) => {
      const [newest] = await records.roundsOf(book.bookKey);
      if (newest && !reread) {
        const better = Object.entries(knownBetter(book)).filter(([field, value]) => newest[field as keyof RoundBook] !== value);
        if (better.length === 0) return newest;
        const round = newest.copyWith(Object.fromEntries(better));
        await records.save({ rounds: [round] });
        return round;
      }
      const now = new Date();
      const serverBookId = this.localOnly ? undefined : book.serverBookId;
      const round = new ReadingRound({
        ...book,
        id: crypto.randomUUID(),
        deviceId: await deviceId(this._storage),
        serverBookId,
        // After the clock was set back, reading would otherwise go on in the old round.
        startedAt: new Date(Math.max(now.getTime(), (newest?.startedAt.getTime() ?? 0) + 1)),
        updatedAt: now,
        pending: serverBookId !== undefined,
      });
      const ended = newest && !newest.finishedAt ? [newest.copyWith({ finishedAt: now })] : [];
      await records.save({ rounds: [...ended, round] });
      await markKept(this._storage.preferences, owner.id, 'rounds');
      return round;
    });
  }

  private async _record(
    bookKey: string,
    text: ReadText,
    count: (round: ReadingRound) => Partial<Pick<ReadingRound, 'activeSeconds' | `${LookupGranularity}Lookups`>>,
  ): Promise<void> {
    const owner = await this._owner();
    await inReadingRecords(this._storage, owner, async (records) => {
      const [newest] = await records.roundsOf(bookKey);
      if (!newest) return;
      const { round: covered, sections } = await records.cover(newest, text);
      const now = new Date();
      const round = covered.copyWith({
        ...count(newest),
        updatedAt: now,
        revision: newest.revision + 1,
        pending: !this.localOnly && newest.serverBookId !== undefined,
      });
      await records.save({ rounds: [round], days: [ReadingMetricDay.ofRound(round, dayKey(now))], sections });
    });
  }

  /** The account's rounds at the service, after those of this device were sent; none where the service isn't asked. */
  private async _roundsElsewhere(owner: RecordOwner, bookKey: string | undefined): Promise<readonly ReadingRound[]> {
    this._cloudSyncFailed = false;
    if (this.localOnly || (bookKey !== undefined && !isCatalogueBook(bookKey))) return [];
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
