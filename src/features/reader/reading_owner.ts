import { ChangeNotifier } from '../../common/change_notifier.ts';
import { SessionChangedException } from '../../data/api/api_exception.ts';
import type { SessionManager } from '../../data/session/session_manager.ts';

/**
 * Whose reading it is. The screen belongs to the device's reader, not to a token: it outlives a new session of the same
 * reader, and joins the first one when it opened without any. Tells of every change of the session until it has ended.
 */
export class ReadingOwner extends ChangeNotifier {
  private _id: string | undefined;
  private _hasEnded = false;

  constructor(private readonly _session: SessionManager) {
    super();
    this._id = _session.localScope.userId;
    _session.addListener(this._followSession);
  }

  /** Another reader has taken the device over, or nobody has it any more. */
  get hasEnded(): boolean {
    return this._hasEnded;
  }

  get isCurrent(): boolean {
    return !this.disposed && !this._hasEnded && !this._session.disposed && this._isSameReader;
  }

  check(): void {
    if (!this.isCurrent) throw new SessionChangedException();
  }

  /** Lets the account's other devices use the online service. */
  releaseOnlineUse(): void {
    if (this.isCurrent) void this._session.releaseOnlineUse(this._session.scope);
  }

  override dispose(): void {
    this._session.removeListener(this._followSession);
    super.dispose();
  }

  private get _isSameReader(): boolean {
    return this._id === undefined || this._id === this._session.localScope.userId;
  }

  private readonly _followSession = (): void => {
    if (this._hasEnded) return;
    this._id ??= this._session.localScope.userId;
    this._hasEnded = !this._isSameReader;
    this.notifyListeners();
  };
}
