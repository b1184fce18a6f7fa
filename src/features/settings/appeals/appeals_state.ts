/*
 * Loads one account's translation status, its appeals and the appeal in view, and sends the writes
 * that change them. Loading reads the status, the first page and the single appeal in turn, then
 * arms a timer that loads again when the pause ends. All writes go through one method, which
 * allows one at a time, shows the reply at once and then refreshes. Everything is tied to the
 * session scope of the first load; when that scope is no longer current, the contents are dropped
 * and neither loads nor writes start again.
 */
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { logFailure } from '../../../common/debug_log.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import { numberedPages, PagedList } from '../../../common/paged_list.ts';
import { ApiException } from '../../../data/api/api_exception.ts';
import type { SessionManager } from '../../../data/session/session_manager.ts';
import type { SessionScope } from '../../../data/session/session_scope.ts';
import { WriteKey } from '../../../data/session/write_key.ts';
import type { TranslationAppeal } from '../../../data/translate/translation_appeal.ts';
import type { TranslationRestriction } from '../../../data/translate/translation_pause.ts';
import type {
  AppealPage,
  ContactType,
  HttpTranslationPolicyRepository,
  KeyedWrite,
  TranslationPolicyStatus,
} from '../../../data/translate/translation_policy_repository.ts';
import { PauseEndTimer } from './pause_end_timer.ts';

const logNotRefreshed = logFailure('The appeal was not refreshed');

/** With neither, the page lists all appeals. */
export interface AppealsSubject {
  /** The pause to appeal against. */
  readonly restrictionId?: string | undefined;
  /** The one appeal to show. */
  readonly appealId?: string | undefined;
}

export interface AppealFields {
  readonly content: string;
  readonly contactType: ContactType;
  readonly contact: string;
  readonly supplement: string;
}

/**
 * Kept as one value, so that a load replaces the status and the appeal together.
 */
interface Shown {
  readonly status: TranslationPolicyStatus;
  readonly appeal: TranslationAppeal | undefined;
}

const emptyFields: AppealFields = { content: '', contactType: 'email', contact: '', supplement: '' };

/** One account's pause and its appeals. It ends for good when the account changes. */
export class AppealsState extends ChangeNotifier {
  readonly list = new PagedList<TranslationAppeal>(
    ({ id }) => id,
    () => this.notifyListeners(),
  );
  private readonly _shown = new LatestLoad<Shown>(() => this.notifyListeners());
  private readonly _pauseEnd = new PauseEndTimer(() => void this.load());
  /**
   * Unset until a session has been restored; without it no write is sent.
   */
  private _scope: SessionScope | undefined;
  private _fields = emptyFields;
  private _busy = false;
  private _accountChanged = false;
  private _writeFailure: unknown;
  /**
   * Gives the same key for the same inputs until it is forgotten, which lets the service recognize
   * a repeated write.
   */
  private readonly _writeKey = new WriteKey();

  constructor(
    private readonly _policy: HttpTranslationPolicyRepository,
    private readonly _session: SessionManager,
    readonly subject: AppealsSubject = {},
  ) {
    super();
    _session.addListener(this._sessionChanged);
  }

  get status(): TranslationPolicyStatus | undefined {
    return this._shown.value?.status;
  }

  /** The restriction that is in force. */
  get restriction(): TranslationRestriction | undefined {
    return this.status?.paused ? this.status.restriction : undefined;
  }

  get appeal(): TranslationAppeal | undefined {
    return this._shown.value?.appeal;
  }

  get fields(): AppealFields {
    return this._fields;
  }

  get loading(): boolean {
    return this._shown.loading;
  }

  /** A write is under way. */
  get busy(): boolean {
    return this._busy;
  }

  get accountChanged(): boolean {
    return this._accountChanged;
  }

  get error(): unknown {
    // A failed write comes first, since it answers what the reader has just done.
    return this._writeFailure ?? this._shown.failure ?? this.list.failure;
  }

  edit(changes: Partial<AppealFields>): void {
    this._fields = { ...this._fields, ...changes };
    this.notifyListeners();
  }

  readonly load = async (): Promise<void> => {
    // A load during a write could bring back the state from before it.
    if (!this._current || this._busy) return;
    this._writeFailure = undefined;
    let first: AppealPage;
    const outcome = await this._shown.load(async () => {
      await this._session.restore();
      // Keeps the first scope for good. Taking the session's current one each time would mix two
      // accounts in one page.
      const scope = (this._scope ??= this._session.scope);
      const status = await this._policy.status(scope);
      first = await this._policy.appeals(scope);
      // A subject with a pause finds its open appeal on the first page of the list; with none, no
      // appeal is shown and the form can appear.
      const id = this.subject.appealId ?? openAppealId(first, this.subject.restrictionId);
      return { status, appeal: id === undefined ? undefined : await this._policy.appeal(id, scope) };
    });
    // After a failed or overtaken load, first and status may be unset or outdated, and the list
    // keeps what it has.
    if (outcome !== 'loaded') return;
    this._pauseEnd.arm(this.status!);
    await this.list.loadFirst(
      numberedPages(async (page) => (page === 1 ? first : this._policy.appeals(this._scope!, page))),
    );
  };

  async submit(): Promise<void> {
    if (!this.restriction) return;
    const { content, contactType, contact } = this._fields;
    // Trimmed here, so that a change in outer blanks alone still counts as the same write and
    // keeps its key.
    const draft = { restrictionId: this.restriction.id, content: content.trim(), contactType, contact: contact.trim() };
    await this._mutate(['submit', draft], (write) => this._policy.submit(draft, write));
  }

  supplement({ id }: TranslationAppeal): Promise<void> {
    const text = this._fields.supplement.trim();
    return this._mutate(['message', id, text], (write) => this._policy.supplement(id, text, write));
  }

  /**
   * The version tells the service which state of the appeal is being withdrawn, and it is part of
   * the key's inputs.
   */
  withdraw({ id, version }: TranslationAppeal): Promise<void> {
    return this._mutate(['withdraw', id, version], (write) => this._policy.withdraw(id, version, write));
  }

  override dispose(): void {
    this._session.removeListener(this._sessionChanged);
    this._pauseEnd.dispose();
    this._shown.dispose();
    this.list.dispose();
    super.dispose();
  }

  private get _current(): boolean {
    return !this.disposed && !this._accountChanged;
  }

  private async _mutate(inputs: readonly unknown[], send: (write: KeyedWrite) => Promise<TranslationAppeal>) {
    const scope = this._scope;
    if (!scope || !this._current || this._busy) return;
    // Set before the first await, so a second tap finds it and returns.
    this._busy = true;
    this._writeFailure = undefined;
    // A load under way would bring back what was there before the write.
    this._show({});
    try {
      const appeal = await send({ scope, idempotencyKey: this._writeKey.of(inputs) });
      // Only after a success. When the reply is lost the key stays, and trying again with the same
      // inputs does not file twice.
      this._writeKey.forget();
      this._fields = { ...this._fields, supplement: '' };
      // Shown before the refresh, whose failure is merely logged: the write has succeeded and must
      // not appear as failed.
      this._show({ appeal });
      await this._refreshAfterWrite(appeal.id, scope).catch(logNotRefreshed);
    } catch (error) {
      // After a change of account the failure belongs to somebody else's page.
      if (this._current) this._writeFailure = error;
      if (isConflict(error)) await this._showConflicting(scope).catch(logNotRefreshed);
    }
    this._busy = false;
    this.notifyListeners();
  }

  private async _refreshAfterWrite(id: string, scope: SessionScope): Promise<void> {
    // Both requests must succeed before anything is shown, so a failure halfway leaves the reply
    // of the write in view.
    this._show({ appeal: await this._policy.appeal(id, scope), status: await this._policy.status(scope) });
  }

  /** Brings the appeal into view as the service has it. */
  private async _showConflicting(scope: SessionScope): Promise<void> {
    // Without an appeal in view, as when another page has filed one first, the open appeal for the
    // pause is looked up.
    const id = this.appeal?.id ?? openAppealId(await this._policy.appeals(scope), this.restriction?.id);
    if (id !== undefined) this._show({ appeal: await this._policy.appeal(id, scope) });
  }

  private _show(changes: Partial<Shown>): void {
    const shown = this._shown.value;
    // The value is gone after a change of account, so a late reply cannot bring the earlier
    // account's appeal back.
    if (shown) this._shown.set({ ...shown, ...changes });
  }

  private readonly _sessionChanged = (): void => {
    // Before the first load there is no account to compare with, so the sign-in during restore
    // does not count as a change.
    if (!this._scope || this._scope.isCurrent(this._session)) return;
    this._accountChanged = true;
    this._fields = emptyFields;
    this._writeKey.forget();
    this._writeFailure = undefined;
    this._pauseEnd.dispose();
    this._shown.set(undefined);
    this.list.clear();
  };
}

/**
 * Finished appeals are passed over: a pause whose only appeal was rejected yields undefined, which
 * leaves room for a new one.
 */
function openAppealId({ items }: AppealPage, restrictionId: string | undefined): string | undefined {
  return items.find((appeal) => appeal.restrictionId === restrictionId && appeal.ongoing)?.id;
}

/**
 * The conflict may be told by the HTTP status or by the code within the error.
 */
function isConflict(error: unknown): boolean {
  return error instanceof ApiException && (error.status === 409 || error.code === 409);
}
