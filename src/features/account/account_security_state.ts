import { ChangeNotifier } from '../../common/change_notifier.ts';
import { LatestLoad } from '../../common/latest_load.ts';
import { TransportError } from '../../data/api/transport_error.ts';
import { fetchMe } from '../../data/session/account_calls.ts';
import { resolveProfileDisplayName } from '../../data/session/profile_display.ts';
import type { SessionManager } from '../../data/session/session_manager.ts';
import type { SessionScope } from '../../data/session/session_scope.ts';
import type { MeProfile } from '../../data/session/user_profile.ts';

/** The profile of whoever is signed in now. */
export class AccountSecurityState extends ChangeNotifier {
  readonly profile = new LatestLoad<MeProfile>(() => this.notifyListeners());
  private _owner: SessionScope;
  private _blocked = false;

  constructor(private readonly _session: SessionManager) {
    super();
    this._owner = _session.scope;
  }

  /** The sign-in methods are being changed; nothing else of the account can be meanwhile. */
  get blocked(): boolean {
    return this._blocked;
  }

  /** Changes with the account, and with its tokens. */
  get ownerKey(): string {
    return `${this._owner.userId} ${this._owner.epoch}`;
  }

  /** What the device remembers of the account, when only the network is missing. */
  get offlineAccount(): { readonly id: string; readonly name: string } | undefined {
    const { status, tokens } = this._session;
    if (!tokens || status !== 'authed' || !(this.profile.failure instanceof TransportError)) return undefined;
    const { id } = tokens.pair.user;
    return { id, name: resolveProfileDisplayName(id, tokens.display?.nickname, tokens.display?.vunaId) };
  }

  start(): void {
    this._session.addListener(this._onSessionChanged);
    this._owner = this._session.scope;
    void this.reload();
  }

  readonly reload = () => this.profile.load(() => fetchMe(this._session), this._owner);

  readonly setBlocked = (blocked: boolean): void => {
    this._blocked = blocked;
    this.notifyListeners();
  };

  override dispose(): void {
    this._session.removeListener(this._onSessionChanged);
    this.profile.dispose();
    super.dispose();
  }

  private readonly _onSessionChanged = (): void => {
    if (this._owner.isCurrent(this._session)) return;
    this._owner = this._session.scope;
    this._blocked = false;
    void this.reload();
  };
}
