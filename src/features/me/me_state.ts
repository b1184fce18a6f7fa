import type { AppScope } from '../../app/app_scope.ts';
import { Endings } from '../../common/async/endings.ts';
import { withTimeLimit } from '../../common/async/time_limit.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { LatestLoad } from '../../common/latest_load.ts';
import { TransportError } from '../../data/api/transport_error.ts';
import type { ReadingLearningStore } from '../../data/reading/reading_learning_store.ts';
import type { ReadingOverview } from '../../data/reading/reading_stats.ts';
import { fetchMe } from '../../data/session/account_calls.ts';
import type { SessionScope } from '../../data/session/session_scope.ts';
import { countBookmarks, countNotes, loadTranslationStats, type TranslationStatsSummary } from './me_figures.ts';

const onlineLimit = 8000;

export type AccountUpdateStatus = 'current' | 'failed' | 'disconnected';

/** The figures of the Me tab, each loaded and failing on its own, and whether the account's details are fresh. */
export class MeState extends ChangeNotifier {
  private readonly _endings = new Endings();
  readonly overview = this._figure<ReadingOverview>();
  readonly translations = this._figure<TranslationStatsSummary>();
  readonly notes = this._figure<number>();
  readonly bookmarks = this._figure<number>();
  private readonly _learningStore: ReadingLearningStore;
  private _account: SessionScope;
  private _reader: SessionScope;
  private _accountStatus: AccountUpdateStatus | undefined;
  private _asking: Promise<AccountUpdateStatus> | undefined;

  constructor(private readonly _scope: AppScope) {
    super();
    this._learningStore = this._endings.own(_scope.makeLearningStore());
    this._account = _scope.session.scope;
    this._reader = _scope.session.localScope;
    this._endings.listen(_scope.session, () => this._onSessionChanged());
  }

  /** None until the first answer for this account. */
  get accountStatus(): AccountUpdateStatus | undefined {
    return this._accountStatus;
  }

  get updatingAccount(): boolean {
    return this._asking !== undefined;
  }

  readonly reload = async (): Promise<void> => {
    const scope = this._scope;
    const limited = (count: Promise<number>) =>
      scope.edition === 'reader' ? count : withTimeLimit(count, onlineLimit);
    await Promise.all([
      this._updateAccount(),
      this._count(this.overview, () => scope.readingStats.overview()),
      this._count(this.translations, () => loadTranslationStats(this._learningStore)),
      this._count(this.notes, () => limited(countNotes(scope))),
      this._count(this.bookmarks, () => limited(countBookmarks(scope))),
    ]);
  };

  override dispose(): void {
    this._endings.dispose();
    super.dispose();
  }

  private _figure<T>(): LatestLoad<T> {
    return this._endings.own(new LatestLoad<T>(() => this.notifyListeners()));
  }

  private async _count<T>(figure: LatestLoad<T>, count: () => Promise<T>): Promise<void> {
    const outcome = await figure.load(() => this._scope.library.whenRestored().then(count));
    if (outcome === 'failed') figure.set(undefined);
  }

  /** The session keeps the profile that comes; a request under way is joined. */
  private async _updateAccount(): Promise<void> {
    const asking = (this._asking ??= fetchMe(this._scope.session).then(() => 'current', statusOfFailure));
    this.notifyListeners();
    const status = await asking;
    if (this._asking !== asking) return;
    this._asking = undefined;
    this._accountStatus = status;
    this.notifyListeners();
  }

  private _onSessionChanged(): void {
    const { session } = this._scope;
    const isOtherReader = !this._reader.isCurrent(session);
    if (!isOtherReader && this._account.isCurrent(session)) return;
    this._account = session.scope;
    this._reader = session.localScope;
    this._accountStatus = undefined;
    this._asking = undefined;
    if (isOtherReader) {
      for (const figure of [this.overview, this.translations, this.notes, this.bookmarks]) figure.set(undefined);
    }
    this.notifyListeners();
    void this.reload();
  }
}

function statusOfFailure(error: unknown): AccountUpdateStatus {
  debugLog(`The account was not updated: ${describeError(error)}`);
  return error instanceof TransportError ? 'disconnected' : 'failed';
}
