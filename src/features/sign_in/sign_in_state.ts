/*
 * Decides what the sign-in page shows and does, apart from drawing it. Operations pass through
 * perform, which needs a free page and a ticked agreement before the coordinator is called; signIn
 * adds the closing of the route once an account is signed in. Leaving goes through _exit, during
 * which showing is false and new dialogs are refused. The coordinator belongs to the session and
 * may serve several pages, so start borrows it and dispose gives it back. The forms work on this
 * object too and announce their changes through changed.
 */
import { Endings } from '../../common/async/endings.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { logFailure } from '../../common/debug_log.ts';
import type { SessionManager } from '../../data/session/session_manager.ts';
import { AccountAction, type ActionFailure, failureOf } from '../../data/sign_in/account_action.ts';
import type { AuthOutcome } from '../../data/sign_in/auth_provider.ts';
import { CapabilityWatch } from '../../data/sign_in/capability_watch.ts';
import { LoginCoordinator } from '../../data/sign_in/login_coordinator.ts';
import type { ConfirmSwitch, DeviceSelector } from '../../data/sign_in/sign_in_run.ts';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import { openLegalUrl } from '../../ui/pages/legal_pages.tsx';
import type { ViewContext } from '../../ui/view_context.ts';
import { selectDevice } from './login_device_selection_dialog.tsx';
import { NativeMethods } from './native_methods.ts';
import { chooseOtherMethod } from './other_methods_sheet.tsx';
import { askForAgreement, confirmAccountSwitch } from './sign_in_dialogs.tsx';
import { SignInForms } from './sign_in_forms.ts';
import type { FailureTexts, Message } from './sign_in_texts.ts';
import { failureMessage, noticeMessage, statusUnknown } from './sign_in_texts.ts';

export type LoginMethod = 'home' | 'sms' | 'password';

const noMethods = 'Sign-in methods are unavailable. You can sign in with a phone number and password.';
const loadTexts: FailureTexts = {
  fallback: noMethods,
  unreachable: ['暂时无法获取登录方式，可使用手机号密码登录', noMethods],
};
const signInTexts: FailureTexts = {
  fallback: 'Could not sign in. Try again.',
  unreachable: ['网络不可用，请稍后重试', 'Network unavailable. Try again later.'],
};
const signOutTexts: FailureTexts = {
  fallback: 'Could not sign out. Try again.',
  unreachable: ['退出失败，请稍后重试', 'Could not sign out. Try again later.'],
};

/** The sign-in page without its look: the view, the agreement, the message, and the ways out. */
export class SignInState extends ChangeNotifier {
  readonly login: LoginCoordinator;
  readonly capabilities: CapabilityWatch;
  readonly forms: SignInForms;
  readonly native: NativeMethods;
  private readonly _action: AccountAction;
  private readonly _endings = new Endings();
  /**
   * One of each kind at a time. Different kinds may lie over one another, as the legal text does
   * when opened from the agreement dialog.
   */
  private readonly _overlays = new Set<'agreement' | 'sheet' | 'legal'>();
  private _method: LoginMethod = 'home';
  private _agreed = false;
  private _message: Message | undefined;
  /**
   * Kept beside _message so that a later success can take back this very text and no other.
   */
  private _loadMessage: Message | undefined;
  /** The status block stays while one of its buttons is at work. */
  private _settlingStatus = false;
  private _exiting = false;
  private _left = false;

  constructor(
    readonly context: ViewContext,
    session: SessionManager,
    readonly requireCurrentAccount: boolean,
  ) {
    super();
    this.login = LoginCoordinator.forSession(session);
    this._action = this._endings.own(new AccountAction(this.login, () => this.showing));
    this.capabilities = this._endings.own(new CapabilityWatch(() => this.login.currentPolicyCapabilities()));
    this.forms = this._endings.own(new SignInForms(this));
    this.native = this._endings.own(new NativeMethods(this));
  }

  /** Takes the coordinator over, once the page is on the screen. */
  start(): void {
    const { login } = this;
    // What dispose puts back if this page still holds the coordinator then.
    const before = { deviceSelector: login.deviceSelector, requireCurrentAccount: login.requireCurrentAccount };
    // Besides choosing a device, this function's identity shows whose the coordinator is: a later
    // page installs its own.
    const deviceSelector: DeviceSelector = async (devices) =>
      this.showing ? selectDevice(this.context, devices) : undefined;
    Object.assign(login, { deviceSelector, requireCurrentAccount: this.requireCurrentAccount });
    login.addListener(this.changed);
    this._endings.add(() => {
      login.removeListener(this.changed);
      // Another page may have taken it over since.
      if (login.deviceSelector !== deviceSelector) return;
      Object.assign(login, before);
      // A page that left by _leave has already detached, signed out or signed in; one taken away
      // otherwise may still have a native page open.
      if (!this._left) login.detach().catch(logFailure('A native page stays open'));
    });
    // Listening begins before the load, so its first result is not missed.
    this.capabilities.addListener(() => this._followCapabilities());
    this.native.start();
    void this.capabilities.load();
  }

  get method(): LoginMethod {
    return this._method;
  }

  get agreed(): boolean {
    return this._agreed;
  }

  /** The page's own word comes before the coordinator's: both tell of the same failure. */
  get message(): Message | undefined {
    const { notice } = this.login;
    return this._message ?? (notice && noticeMessage(notice));
  }

  /** Who is signed in is unknown; the status block stands in place of the forms. */
  get blocked(): boolean {
    return this._settlingStatus || this.login.phase === 'statusUnknown';
  }

  get exiting(): boolean {
    return this._exiting;
  }

  get disabled(): boolean {
    // A busy coordinator does not count while a native page is up, so the controls beneath can
    // still make that page give way.
    return (this.login.busy && !this.native.pageUp) || this.blocked || this._exiting || this.native.closing;
  }

  /** The page is there, and not on its way out. */
  get showing(): boolean {
    return !this.disposed && !this._exiting && !this.context.route.closing;
  }

  /** Nothing lies over the page, or is about to. */
  get uncovered(): boolean {
    return this.showing && this._overlays.size === 0 && this.context.isTopRoute;
  }

  /**
   * An arrow property keeps one identity and its own this, which adding and removing it as a
   * listener need.
   */
  readonly changed = (): void => this.notifyListeners();

  readonly confirmSwitch: ConfirmSwitch = async (hint) =>
    this.showing && confirmAccountSwitch(this.context, hint, this.login.session.status === 'guest');

  tell(message: Message | undefined): void {
    this._message = message;
    this.changed();
  }

  setAgreed(agreed: boolean): void {
    this._agreed = agreed;
    this.changed();
  }

  async toggleAgreement(): Promise<void> {
    // Read before the wait: the tick can change while the native page closes, and the tap answers
    // to the value seen when it was made.
    const agreed = !this._agreed;
    if (await this.native.makeWay()) this.setAgreed(agreed);
  }

  async chooseMethod(method: LoginMethod): Promise<void> {
    if (!(await this.native.makeWay())) return;
    this._method = method;
    this.tell(undefined);
    void this.capabilities.load();
  }

  async offerOtherMethods(): Promise<void> {
    await this._withOverlay('sheet', async () => {
      const method = (await this.native.makeWay()) && (await chooseOtherMethod(this.context));
      if (method && this.showing) await this.chooseMethod(method);
    });
    this.native.restore();
  }

  async openLegal(address: URL): Promise<void> {
    const { context, native } = this;
    // Noted first, since making way can change both values.
    const bringBack = native.pageUp || native.wanted;
    await this._withOverlay('legal', async () => {
      if (!(await native.makeWay()) || (await openLegalUrl(context, address))) return;
      showVunaToast(context, context.tr('无法打开链接', 'Could not open the link'));
    });
    if (bringBack) native.bringBack();
  }

  /** One operation of the coordinator, once the agreement is ticked. Gives its failure, which the page shows too. */
  async perform(
    operation: () => Promise<void>,
    texts: FailureTexts,
    asksForAgreement = true,
  ): Promise<ActionFailure | undefined> {
    // Asked twice below, because another operation can begin or the page can go while the
    // agreement dialog is open. undefined comes back both for success and when nothing ran.
    const free = () => this.showing && !this.login.busy && !this.blocked && !this._action.busy;
    if (!free() || (asksForAgreement && !(await this._checkAgreement())) || !free()) return undefined;
    this.tell(undefined);
    await this._action.run(operation);
    const { failure } = this._action;
    // The caller still gets the failure when the page has gone and can't show it.
    if (failure && this.showing) this.tell(failureMessage(failure, texts));
    return failure;
  }

  signIn(operation: () => Promise<AuthOutcome>, asksForAgreement = true): Promise<ActionFailure | undefined> {
    return this.perform(async () => this._finish(await operation()), signInTexts, asksForAgreement);
  }

  retryStatus(): Promise<void> {
    return this._settleStatus(async () => {
      try {
        this._finish(await this.login.retryStatus());
      } catch {
        // Where the service has answered, or the agreements are in the way, the coordinator says more.
        const { phase, notice } = this.login;
        if (phase === 'statusUnknown' && notice !== 'agreementsDeclined') this.tell(statusUnknown);
      }
    });
  }

  /**
   * A failed sign-out becomes a message inside _exit, so the page stays and either button of the
   * status block can be tried again.
   */
  safeExit(): Promise<void> {
    return this._settleStatus(() =>
      this._exit(
        () => this.login.signOut().then(() => this._leave('cancelled')),
        (error) => failureMessage(failureOf(error), signOutTexts),
      ),
    );
  }

  /** Back, and the buttons that mean it. An unknown status keeps nobody here: the next visit asks again. */
  async close(): Promise<void> {
    if (this.native.closing) return;
    // On a form, Back leads home first; only from home, or with an unknown status, does it leave
    // the page.
    if (this._method !== 'home' && !this.blocked) return this._returnHome();
    this.native.wanted = false;
    await this._exit(
      () => this.login.detach().then(() => this._leave('cancelled')),
      () => ['暂时无法关闭授权页，请重试', 'Could not close authorization. Try again.'],
    );
  }

  override dispose(): void {
    super.dispose();
    this._endings.dispose();
  }

  private async _returnHome(): Promise<void> {
    // A request at work is not cut off: Back does nothing until it has ended.
    if (this.login.busy) return;
    await this._exit(
      async () => {
        // Cancelling comes first. If it fails, the form and its texts stay and the message tells
        // of it.
        await this.login.cancel();
        this._method = 'home';
        this._message = undefined;
        this.forms.reset();
      },
      () => ['暂时无法关闭授权，请重试', 'Could not close authorization. Try again.'],
    );
    this.native.restore();
  }

  private async _exit(work: () => Promise<void>, failed: (error: unknown) => Message): Promise<void> {
    // showing is false during an exit, so a second one started meanwhile does nothing.
    if (!this.showing) return;
    this._exiting = true;
    this.changed();
    // Errors end here as the page's message, so callers can await an exit without catching.
    await work().catch((error: unknown) => (this._message = failed(error)));
    this._exiting = false;
    this.changed();
  }

  private async _settleStatus(work: () => Promise<void>): Promise<void> {
    if (this.login.busy || !this.showing) return;
    this._settlingStatus = true;
    this.tell(undefined);
    await work();
    // The page keeps its look while it leaves the screen.
    this._settlingStatus = this._left;
    this.changed();
  }

  private _finish(outcome: AuthOutcome): void {
    // The outcome alone is not enough: without an authed session the page stays open.
    if (outcome === 'success' && this.login.session.status === 'authed') this._leave('success');
  }

  private _leave(outcome: AuthOutcome): void {
    // Set before closing, because dispose reads it to decide whether to detach.
    this._left = true;
    this.context.route.close(outcome);
  }

  private async _checkAgreement(): Promise<boolean> {
    if (this._agreed) return true;
    const agreed = await this._withOverlay('agreement', () =>
      askForAgreement(this.context, (address) => void this.openLegal(address)),
    );
    // A dismissed dialog, or one refused because the agreement is being asked for already, counts
    // as no.
    if (!agreed || !this.showing) return false;
    this.setAgreed(true);
    return true;
  }

  private async _withOverlay<T>(name: 'agreement' | 'sheet' | 'legal', show: () => Promise<T>): Promise<T | undefined> {
    if (this._overlays.has(name) || !this.showing) return undefined;
    this._overlays.add(name);
    try {
      return await show();
    } finally {
      // Also after an error, or this kind of overlay would be refused from then on.
      this._overlays.delete(name);
    }
  }

  private _followCapabilities(): void {
    const { capabilities, failure } = this.capabilities;
    // Only the first failed load writes a message, and not over one that is already there.
    if (failure && !this._loadMessage && !this.blocked) {
      this._loadMessage = failureMessage(failure, loadTexts);
      this._message ??= this._loadMessage;
    }
    if (capabilities) {
      // Compared by identity: if a load failed and then a sign-in did, _message is the sign-in's
      // and stays; if only the load failed, both are the same pair and it is cleared.
      if (this._message === this._loadMessage) this._message = undefined;
      void this.native.findOut(capabilities);
    }
    this.changed();
  }
}
