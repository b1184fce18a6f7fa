import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { StateError } from '../../common/errors.ts';
import { decodeJson } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import { SessionChangedException } from '../api/api_exception.ts';
import { RecordOwner } from '../records/record_owner.ts';
import { encodeStoredList } from '../records/stored_list.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';

/**
 * A short list of the device's reader, the newest first. When that is another one, it is emptied before the other's
 * list is read. A list that can't be read counts as empty.
 */
export abstract class AccountHistory<T> extends ChangeNotifier {
  protected _items: readonly T[] = [];
  private _scope: SessionScope | undefined;
  private _loaded = false;
  private _loading: Promise<void> | undefined;

  constructor(
    private readonly _preferences: Preferences,
    private readonly _session: SessionManager | undefined,
  ) {
    super();
    this._scope = _session?.localScope;
    _session?.addListener(this._onSession);
  }

  /** Reads the list once; callers that come meanwhile share the work. */
  load(): Promise<void> {
    const owner = this._owner;
    if (this._loaded || !owner) return Promise.resolve();
    const loading = (this._loading ??= this._read(owner).finally(() => {
      if (this._loading === loading) this._loading = undefined;
    }));
    return loading;
  }

  /** Empties the list, here and on the device. */
  async clear(): Promise<void> {
    const owner = this._owner;
    if (owner) await this._hold([], owner);
  }

  override dispose(): void {
    super.dispose();
    this._session?.removeListener(this._onSession);
  }

  protected abstract get _key(): string;
  protected abstract _decode(items: readonly unknown[]): readonly T[];
  protected abstract _encode(item: T): unknown;

  /** Changes the list once it is read. Nothing happens while there is no account. */
  protected async _change(next: (items: readonly T[]) => readonly T[]): Promise<void> {
    const owner = this._owner;
    if (!owner) return;
    await this.load();
    this._check(owner);
    await this._hold(next(this._items), owner);
  }

  private get _owner(): RecordOwner | undefined {
    return this._session ? RecordOwner.of(this._session, this._session.localScope) : RecordOwner.offline;
  }

  private _check(owner: RecordOwner): void {
    if (this.disposed) throw new SessionChangedException();
    owner.check();
  }

  private readonly _onSession = (): void => {
    const scope = this._session!.localScope;
    if (scope.userId === this._scope?.userId && scope.epoch === this._scope?.epoch) return;
    this._scope = scope;
    this._items = [];
    this._loaded = false;
    this._loading = undefined;
    this.notifyListeners();
    this.load().catch((error: unknown) => debugLog(describeError(error)));
  };

  private async _read(owner: RecordOwner): Promise<void> {
    const items = await owner.run(this._key, async () =>
      decodeJson(this._preferences.getString(`${this._key}.${owner.id}`)),
    );
    this._check(owner);
    // What was changed meanwhile is newer than what was read.
    if (this._loaded) return;
    this._items = Array.isArray(items) ? this._decode(items) : [];
    this._loaded = true;
    this.notifyListeners();
  }

  private async _hold(items: readonly T[], owner: RecordOwner): Promise<void> {
    this._items = items;
    this._loaded = true;
    this.notifyListeners();
    const key = `${this._key}.${owner.id}`;
    const text = encodeStoredList(items.map((item) => this._encode(item)));
    await owner.run(this._key, async () => {
      this._check(owner);
      try {
        await this._preferences.setAll({ [key]: text });
      } catch (error) {
        throw new StateError('历史记录保存失败', { cause: error });
      }
    });
  }
}
