/*
 * Holds the device list of the account that was signed in when the page opened, and carries out
 * sign-outs from it. A sign-out passes from a confirmation through proof of identity to a request
 * stored in _pending before it is sent; a success or a refusal clears it, anything less certain
 * leaves it for retryPending. While it is stored the identity flow stays open and no other
 * sign-out can begin. Call start once to listen to the session and load, and dispose to let go of
 * both the session and the flow.
 */
import { openLogin } from '../../../app/routes.tsx';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { LatestLoad } from '../../../common/latest_load.ts';
import { isRefusal } from '../../../data/api/api_exception.ts';
import { serviceCode } from '../../../data/api/service_code.ts';
import type { DeviceMutation } from '../../../data/session/account_calls.ts';
import { fetchDevices, fetchIdentities, mutateDevices } from '../../../data/session/account_calls.ts';
import type { DeviceList, LoginDevice } from '../../../data/session/login_devices.ts';
import type { SessionManager } from '../../../data/session/session_manager.ts';
import { failureOf } from '../../../data/sign_in/account_action.ts';
import type { IdentityCoordinator } from '../../../data/sign_in/identity_coordinator.ts';
import { IdentityFlow } from '../../../data/sign_in/identity_flow.ts';
import { confirmWithDialog } from '../../../ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';
import { failureText } from '../account_failures.ts';
import { proveIdentity } from '../identity_auth_page.tsx';

/** The devices of one account. A sign-out that got no answer is kept, to be sent again exactly as it was. */
export class LoginDevicesState extends ChangeNotifier {
  private readonly _list = new LatestLoad<DeviceList>(() => this.notifyListeners());
  /**
   * Read once, at construction, and never updated, so later checks compare the present user with
   * the one the page was opened for.
   */
  private readonly _owner: string | undefined;
  private readonly _flow: IdentityFlow;
  /**
   * The operation is left out because coordinator.check() supplies it anew on every send. The rest
   * is repeated unchanged.
   */
  private _pending: Omit<DeviceMutation, 'operation'> | undefined;
  /**
   * What went wrong in a sign-out. In message it goes ahead of a failure to load the list.
   */
  private _failure: unknown;
  private _busy = false;

  constructor(
    private readonly _context: ViewContext,
    private readonly _session: SessionManager,
  ) {
    super();
    this._owner = _session.scope.userId;
    this._flow = new IdentityFlow(_session);
  }

  get sameOwner(): boolean {
    return this._session.status === 'authed' && this._session.scope.userId === this._owner;
  }

  get list(): DeviceList | undefined {
    return this._list.value;
  }

  get loading(): boolean {
    return this._list.loading;
  }

  get busy(): boolean {
    return this._busy;
  }

  get hasPending(): boolean {
    return this._pending !== undefined;
  }

  /** No sign-out runs, and none waits for its retry. */
  get idle(): boolean {
    return !this._busy && !this.hasPending;
  }

  get message(): string | undefined {
    const { _context: context } = this;
    const failure = this._failure ?? this._list.failure;
    if (failure === undefined) return undefined;
    const unreachable = context.tr('网络或存储不可用，请稍后重试', 'Network or storage unavailable. Try again.');
    return failureText(context, failure, 'Could not update devices. Try again.', unreachable);
  }

  /**
   * Listens before loading, so an account change during the first load is noticed too.
   */
  start(): Promise<void> {
    this._session.addListener(this._sessionChanged);
    return this._load();
  }

  /**
   * Does nothing while a sign-out is pending: _load would clear the message that explains why a
   * retry is being offered.
   */
  async refresh(): Promise<void> {
    if (this.idle) await this._load();
  }

  /** Without a target, every device but this one. */
  async signOut(target?: LoginDevice): Promise<void> {
    if (!this.idle || !this.list || !(await this._confirm(target))) return;
    // The dialog may have stood open for a while, in which the page could close, the account
    // change or the list go, so all three are checked again.
    if (this.disposed || !this.sameOwner || !this.list) return;
    // Read after the confirmation, so it belongs to the list held now. If the account's devices
    // have changed since it was loaded, the service refuses the sign-out and _guard loads the list
    // again.
    const { version } = this.list;
    const operation = target ? 'revoke_device' : 'logout_other_devices';
    await this._guard(async () => {
      // Before the flow begins: inside it, a session that was ended elsewhere only ever answers "try again later".
      const identities = await fetchIdentities(this._session);
      const proveAndSend = async (coordinator: IdentityCoordinator) => {
        const proof = await proveIdentity(this._context, { coordinator, identities, operation });
        // No proof means nothing was sent, so the attempt ends with nothing pending and no error.
        if (proof === undefined) return;
        // Stored before the send, so that a lost reply still leaves everything needed to repeat
        // it. The key is made here and not in _writePending: a retry then carries the same one,
        // and the service can tell a repeat from a second request.
        this._pending = { target, proof, version, idempotencyKey: crypto.randomUUID() };
        await this._writePending(coordinator);
      };
      // A function and not a value, since whether a sign-out is in doubt is known only after the
      // work has run.
      const keepOpenAfter = () => this.hasPending;
      await this._flow.run(proveAndSend, { targetDeviceId: target?.id, deviceVersion: version, keepOpenAfter });
    });
  }

  async retryPending(): Promise<void> {
    // Tests _busy and not idle, because idle is false for as long as something is pending and
    // would block every retry.
    if (this._busy || !this.hasPending || !this.sameOwner) return;
    const keepOpenAfter = () => this.hasPending;
    await this._guard(() => this._flow.run((coordinator) => this._writePending(coordinator), { keepOpenAfter }));
  }

  /** Turns a session from before the service told devices apart into this device's. */
  async verifyDevice(): Promise<void> {
    if (!this.idle || !this.sameOwner) return;
    await openLogin(this._context, { requireCurrentAccount: true });
    await this._load();
  }

  override dispose(): void {
    this._session.removeListener(this._sessionChanged);
    this._list.dispose();
    this._flow.dispose();
    super.dispose();
  }

  /**
   * Drops the list as soon as the account is gone, so its devices are not shown to the next user.
   * Returning to the same account makes sameOwner true again but does not reload by itself.
   */
  private readonly _sessionChanged = (): void => {
    if (!this.sameOwner) this._list.set(undefined);
  };

  private async _load(): Promise<void> {
    if (this.disposed || !this.sameOwner) return;
    this._failure = undefined;
    await this._list.load(() => fetchDevices(this._session));
  }

  /**
   * Runs one sign-out attempt with busy set, and turns whatever it throws into the message, so
   * callers never see a rejection from the work.
   */
  private async _guard(work: () => Promise<void>): Promise<void> {
    this._busy = true;
    this._failure = undefined;
    this._list.set(this.list);
    try {
      await work();
    } catch (error) {
      // The reload has to come before _failure is set, because _load clears it. In the other order
      // the new list would appear without a word about why the sign-out did not happen.
      if (isRefusal(error) && error.code === serviceCode.devicesChanged) await this._load();
      this._failure = failureOf(error);
    }
    this._busy = false;
    this.notifyListeners();
  }

  private async _writePending(coordinator: IdentityCoordinator): Promise<void> {
    const { _context: context, _pending: pending } = this;
    if (!pending) return;
    try {
      await mutateDevices(this._session, { ...pending, operation: coordinator.check() });
    } catch (error) {
      // A refusal is a definite no, so there is nothing to repeat. With any other error the
      // sign-out may have gone through, and it stays pending.
      if (isRefusal(error)) this._pending = undefined;
      throw error;
    }
    // Cleared before the page closes or reloads, so keepOpenAfter answers false and the flow need
    // not stay open.
    this._pending = undefined;
    if (this.disposed) return;
    // Signing out this device ends its own session, so there is no list left to load and the page
    // closes instead.
    if (pending.target?.current) return context.route.close();
    showVunaToast(context, context.tr('设备已退出', 'Devices signed out'));
    await this._load();
  }

  private _confirm(target: LoginDevice | undefined): Promise<boolean> {
    const { tr } = this._context;
    return confirmWithDialog(this._context, {
      key: 'device-sign-out-confirm',
      title: target ? tr('退出此设备？', 'Sign out this device?') : tr('退出其他设备？', 'Sign out other devices?'),
      text: tr(
        '设备将退出账号。被退出设备上的本地书籍不会被删除。',
        'The devices will be signed out. Local books on those devices will be kept.',
      ),
      confirmLabel: tr('继续验证', 'Verify and continue'),
      confirmKey: 'device-sign-out-confirm-ok',
    });
  }
}
