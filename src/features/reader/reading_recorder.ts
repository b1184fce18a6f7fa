import { debugLog, describeError, logFailure } from '../../common/debug_log.ts';
import type { LookupGranularity, ReadingLearningStore } from '../../data/reading/reading_learning_store.ts';
import type { ReadingTimeTracker } from '../../data/reading/reading_time_tracker.ts';
import type { ReadingTextRange } from '../../engine/reader/context/reading_text_range.ts';
import type { OpenReading } from './open_reading.ts';
import type { ReadingSituation } from './reading_situation.ts';

/** A page counts as read when it has shown so long, and from then on in steps. In seconds. */
const firstExposure = 2;
const laterExposure = 5;
const flushPeriod = 30_000;

/** Counts the time with a book, and adds what was read and looked up to its round. Takes the store over. */
export class ReadingRecorder {
  private _round: Promise<unknown> | undefined;
  private _exposureTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly _flushTimer = setInterval(() => this._situation.ready.value && this._flush(), flushPeriod);

  constructor(
    private readonly _reading: OpenReading,
    private readonly _situation: ReadingSituation,
    readonly store: ReadingLearningStore,
    private readonly _time: ReadingTimeTracker,
  ) {
    _situation.addListener(this.syncTime);
    _situation.inForeground.addListener(this._followForeground);
  }

  /** Also after a change of the session, which the clock doesn't outlive. */
  readonly syncTime = (): void => {
    const { book, bookKey } = this._reading;
    if (book && this._situation.countsTime && this._reading.isCurrent()) this._time.start(bookKey);
    else this._time.stop();
  };

  /** Other text shows: it has to stay for a while before it counts. */
  restartExposure(): void {
    this._awaitExposure(firstExposure);
  }

  /** Ends when the book has a round. A failure is forgotten, so that the next caller tries again. */
  async ensureRound(): Promise<void> {
    const { bookKey, book, imported, title, sourceLang, entry } = this._reading;
    this._reading.check();
    this._round ??= this.store
      .ensureRound({
        bookKey,
        serverBookId: imported ? undefined : book?.bookId,
        title,
        language: sourceLang,
        level: entry?.level ?? 0,
        cefr: entry?.cefr ?? '',
        wordCount: entry?.wordCount ?? 0,
      })
      .catch((error: unknown) => {
        this._round = undefined;
        throw error;
      });
    await this._round;
  }

  recordTranslation(ranges: readonly ReadingTextRange[], granularity: LookupGranularity): Promise<void> {
    return this._record((bookKey) => this.store.recordTranslation(bookKey, ranges, granularity));
  }

  recordFinish(): Promise<void> {
    return this._record((bookKey) => this.store.markRoundFinished(bookKey, true));
  }

  dispose(): void {
    this._situation.removeListener(this.syncTime);
    this._situation.inForeground.removeListener(this._followForeground);
    clearTimeout(this._exposureTimer);
    clearInterval(this._flushTimer);
    this._time.stop();
    void this._flush().then(() => this.store.dispose());
  }

  private readonly _followForeground = (): void => {
    this.restartExposure();
    if (!this._situation.inForeground.value) void this._flush();
  };

  private _awaitExposure(seconds: number): void {
    clearTimeout(this._exposureTimer);
    if (!this._situation.inForeground.value) return;
    this._exposureTimer = setTimeout(() => {
      this._awaitExposure(laterExposure);
      const { countsTime, showsOnlyText } = this._situation;
      const ranges = showsOnlyText ? this._reading.engine.visibleTextRanges : [];
      if (ranges.length > 0) void this._record((bookKey) => this.store.recordRead(bookKey, ranges, seconds));
      // Where only pictures show, time counts as well, and nothing but a round remembers whose it is.
      else if (countsTime) void this._record(async () => {});
    }, seconds * 1000);
  }

  /** Never fails: a record that is lost must not disturb the reading. */
  private async _record(write: (bookKey: string) => Promise<void>): Promise<void> {
    try {
      await this.ensureRound();
      if (this._reading.isCurrent()) await write(this._reading.bookKey);
    } catch (error) {
      debugLog(`Reading was not recorded: ${describeError(error)}`);
    }
  }

  private async _flush(): Promise<void> {
    if (!this._reading.isCurrent()) return;
    await this.store.flush().catch(logFailure('Records were not sent'));
  }
}
