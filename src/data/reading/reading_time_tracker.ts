import { logFailure } from '../../common/debug_log.ts';
import { dayKey } from '../../common/format/format_date.ts';
import { appLifecycle } from '../../platform/app_lifecycle.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';
import type { SecondsByDay } from './reading_time.ts';
import { dailyPrefix, decodeDaily, totalPrefix } from './reading_time.ts';

/** What is counted at a time, in seconds; a shorter rest before a pause is lost. */
const interval = 5;

/** Counts the seconds for which a reading screen has a book open, for the device's reader, in all and by day. */
export class ReadingTimeTracker {
  private _bookKey: string | undefined;
  private _scope: SessionScope | undefined;
  private _timer: ReturnType<typeof setInterval> | undefined;

  constructor(
    private readonly _session: SessionManager,
    private readonly _preferences: Preferences,
  ) {}

  static readTotal(preferences: Preferences, bookKey: string, owner: string | undefined): number {
    return owner === undefined ? 0 : (preferences.getNumber(totalPrefix(owner) + bookKey) ?? 0);
  }

  static readDaily(preferences: Preferences, bookKey: string, owner: string | undefined): SecondsByDay {
    return owner === undefined ? new Map() : decodeDaily(preferences.getString(dailyPrefix(owner) + bookKey));
  }

  /** Begins to count for a book; goes on undisturbed if that is already so. */
  start(bookKey: string): void {
    if (this._bookKey === bookKey && this._timer !== undefined && this._isCurrent()) return;
    this.stop();
    const scope = this._session.localScope;
    if (scope.userId === undefined) return;
    this._scope = scope;
    this._bookKey = bookKey;
    this._session.addListener(this._onSession);
    this.resume();
  }

  pause(): void {
    clearInterval(this._timer);
    this._timer = undefined;
  }

  resume(): void {
    if (this._bookKey === undefined || this._timer !== undefined || !this._isCurrent()) return;
    this._timer = setInterval(() => this._count(), interval * 1000);
  }

  stop(): void {
    this.pause();
    this._bookKey = undefined;
    this._session.removeListener(this._onSession);
  }

  private _isCurrent(): boolean {
    return this._scope?.isCurrent(this._session) ?? false;
  }

  private readonly _onSession = (): void => {
    if (!this._isCurrent()) this.stop();
  };

  private _count(): void {
    const owner = this._scope?.userId;
    if (this._bookKey === undefined || owner === undefined || !this._isCurrent()) return;
    // Whoever can't see the page isn't reading it, even if the screen hasn't heard of it yet.
    if (appLifecycle.value !== 'resumed') return;
    const today = dayKey(new Date());
    const days = new Map(ReadingTimeTracker.readDaily(this._preferences, this._bookKey, owner));
    days.set(today, (days.get(today) ?? 0) + interval);
    const total = ReadingTimeTracker.readTotal(this._preferences, this._bookKey, owner) + interval;
    // Together, so that the total is always that of the days.
    const changes = {
      [totalPrefix(owner) + this._bookKey]: total,
      [dailyPrefix(owner) + this._bookKey]: JSON.stringify(Object.fromEntries(days)),
    };
    this._preferences.setAll(changes).catch(logFailure('Reading time'));
  }
}
