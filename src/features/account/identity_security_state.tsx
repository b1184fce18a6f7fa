/*
 * Loads the sign-in methods of one account and carries out changes to them, such as linking,
 * unlinking and opening the phone and password forms. Public methods first check whether the
 * change is possible, then hand it to _operate, which runs it inside an IdentityFlow, reloads the
 * identities and reports the outcome. The session scope remembered at construction ties the work
 * to that account: when another one signs in, results are dropped. A flow that fails to close
 * keeps the state blocked until retryClose succeeds.
 */
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { LatestLoad } from '../../common/latest_load.ts';
import { fetchIdentities } from '../../data/session/account_calls.ts';
import type { AuthIdentities, BoundIdentity } from '../../data/session/auth_identities.ts';
import type { SessionManager } from '../../data/session/session_manager.ts';
import type { SessionScope } from '../../data/session/session_scope.ts';
import { failureOf } from '../../data/sign_in/account_action.ts';
import { CapabilityWatch } from '../../data/sign_in/capability_watch.ts';
import type { IdentityCoordinator } from '../../data/sign_in/identity_coordinator.ts';
import { isAuthorizationCancelled } from '../../data/sign_in/identity_coordinator.ts';
import { IdentityFlow } from '../../data/sign_in/identity_flow.ts';
import { LoginCoordinator } from '../../data/sign_in/login_coordinator.ts';
import { confirmWithDialog } from '../../ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../ui/view_context.ts';
import { failureText, leavesInDoubt } from './account_failures.ts';
import { PhoneBindingPage } from './forms/phone_binding_page.tsx';
import { SecurityPasswordPage } from './forms/security_password_page.tsx';

export interface IdentitySecurityOptions {
  /** Only the phone's row; the page around it closes with true once the account has a phone. */
  readonly phoneOnly?: boolean;
  /**
   * Called after a change went through and the state is free again, not after a cancelled or
   * failed one.
   */
  readonly onChanged?: () => void;
  /**
   * Called when busy is set or cleared, with the value of blocked at that moment. The same value
   * can come twice: a change whose flow fails to close reports true and then true again.
   */
  readonly onBlockedChanged?: (blocked: boolean) => void;
}

/**
 * The work of one flow. It gets the identities as they were when the change began, and its result
 * is ignored; failure is told by throwing.
 */
type Change = (coordinator: IdentityCoordinator, identities: AuthIdentities) => Promise<unknown>;

export function providerName({ tr }: ViewContext, provider: BoundIdentity['provider']): string {
  return provider === 'wechat' ? tr('微信', 'WeChat') : 'Apple';
}

/** The ways into the account, and the changes to them: one at a time, each in a flow of its own. */
export class IdentitySecurityState extends ChangeNotifier {
  private readonly _identities = new LatestLoad<AuthIdentities>(() => this.notifyListeners());
  private readonly _login: LoginCoordinator;
  /**
   * The arrow looks up _login when it is called, because this initializer runs before the
   * constructor assigns that field.
   */
  private readonly _capabilities = new CapabilityWatch(() => this._login.loadCapabilities());
  private readonly _flow: IdentityFlow;
  /**
   * The account that this state speaks for. Not readonly, as _openForm renews it when the same
   * user gets new tokens.
   */
  private _scope: SessionScope;
  /**
   * Shared by loads and changes: a successful load clears it, and so does the start of a change.
   */
  private _error: string | undefined;
  private _busy = false;
  /** The write of the running change has gone out. */
  private _submitted = false;

  constructor(
    private readonly _context: ViewContext,
    private readonly _session: SessionManager,
    private readonly _options: IdentitySecurityOptions = {},
  ) {
    super();
    this._login = LoginCoordinator.forSession(_session);
    this._flow = new IdentityFlow(_session);
    this._scope = _session.scope;
  }

  get identities(): AuthIdentities | undefined {
    return this._identities.value;
  }

  get error(): string | undefined {
    return this._error;
  }

  get busy(): boolean {
    return this._busy;
  }

  get closeFailed(): boolean {
    return this._flow.closeFailed;
  }

  /**
   * True during a change and also after it if its flow is still open, so a new flow can't start
   * beside the old one.
   */
  get blocked(): boolean {
    return this._busy || this.closeFailed;
  }

  /**
   * Apple is offered on iOS alone. The order here is the order of the rows.
   */
  get linkableProviders(): readonly ('wechat' | 'apple')[] {
    return this._login.platform === 'ios' ? ['wechat', 'apple'] : ['wechat'];
  }

  async load(): Promise<void> {
    // Not awaited: the list can appear before the capabilities are known, and _isOffered waits for
    // them when a tap needs them.
    void this._capabilities.load();
    const outcome = await this._identities.load(async () => {
      const identities = await fetchIdentities(this._session);
      // The account may have changed during the fetch. The result of check is ignored, so it works
      // by throwing, which keeps one account's methods from being shown as another's.
      this._scope.check(this._session);
      return identities;
    });
    // A newer load now owns the outcome; touching the error here could overwrite what it reported.
    if (outcome === 'overtaken') return;
    const english = 'Could not load sign-in methods. Try again.';
    const unreachable = this._context.tr('无法加载账号身份，请重试', english);
    this._error =
      outcome === 'failed' ? failureText(this._context, this._identities.failure, english, unreachable) : undefined;
    this.notifyListeners();
  }

  async editPhone(): Promise<void> {
    if (await this._isOffered('phoneSms')) await this._operate(this._openForm('/phone', PhoneBindingPage));
  }

  async editPassword(): Promise<void> {
    // The password form is opened only for an account with a phone. While the identities are not
    // loaded, the toast appears as well.
    if (this.identities?.forProvider('phone')) return this._operate(this._openForm('/password', SecurityPasswordPage));
    this._toast('请先验证并绑定手机号', 'Verify and link a phone number first');
  }

  async link(provider: 'wechat' | 'apple'): Promise<void> {
    if (!(await this._isOffered(provider))) return;
    await this._operate(async (coordinator) => {
      // The user proves ownership at the provider first; the ticket's body is what the write
      // sends.
      const ticket = await coordinator.authenticate(provider, 'bind', 'bind_identity');
      coordinator.check();
      // The provider's page can stay open for long. If the section has gone meanwhile, nothing is
      // written.
      if (this.disposed) return;
      // Set just before the write, so a failure during authentication is reported as a plain
      // failure and not as a pending result.
      this._submitted = true;
      await coordinator.write('/me/identities', 'POST', ticket.body);
    });
  }

  async unlink(identity: BoundIdentity): Promise<void> {
    if (!identity.canUnbind) {
      return this._toast(
        '请先设置其他登录方式，再解除绑定',
        'Set up another sign-in method before unlinking this one.',
      );
    }
    // Blocked is asked before the dialog, to avoid a question that leads nowhere, and again in
    // _operate, since things can change while the dialog is open.
    if (this.blocked || !(await this._confirmUnlink(identity))) return;
    await this._operate((coordinator) => {
      this._submitted = true;
      return coordinator.write(`/me/identities/${identity.id}`, 'DELETE', {});
    });
  }

  async retryClose(): Promise<void> {
    // Does nothing unless a close has failed, and busy keeps two retries from overlapping.
    if (this._busy || !this.closeFailed) return;
    this._setBusy(true);
    await this._flow.retryClose();
    const stillOpen = this._context.tr('暂时无法关闭授权页，请重试', 'Could not close authorization. Try again.');
    // closeFailed is read again here because it tells whether the retry worked. Success also
    // clears the earlier message, as that was about the open page.
    this._error = this.closeFailed ? stillOpen : undefined;
    this._setBusy(false);
  }

  override dispose(): void {
    // A change may still be waiting when this runs, which is why _operate and _isOffered ask for
    // disposed again after their waits.
    for (const part of [this._identities, this._capabilities, this._flow]) part.dispose();
    super.dispose();
  }

  /**
   * Runs one change from start to end. It returns silently when the state is disposed, blocked or
   * not yet loaded, or when the session has moved to another account.
   */
  private async _operate(change: Change): Promise<void> {
    const { identities, _session: session, _context: context } = this;
    if (this.disposed || this.blocked || !identities || !this._scope.isCurrent(session)) return;
    this._error = undefined;
    this._submitted = false;
    this._setBusy(true);
    let changed = false;
    try {
      changed = await this._flow.run(async (coordinator) => {
        if (!this.disposed) await change(coordinator, identities);
        // Asked again after the change: a result for a section that has gone, or for another
        // account, must neither reload nor close the page. False also keeps onChanged from being
        // called.
        if (this.disposed || !this._scope.isCurrent(session)) return false;
        // The reload comes before the phone check, so a phone is found even if the reply to its
        // write was lost.
        await this.load();
        // Either source is enough: the user in the session's tokens or the freshly loaded
        // identities.
        const hasPhone = session.tokens?.pair.user.phoneVerified || this.identities?.forProvider('phone');
        if (this._options.phoneOnly && hasPhone) context.route.close(true);
        return true;
      });
    } catch (error) {
      // Backing out of an authorization is no failure, so it leaves no message.
      if (!isAuthorizationCancelled(error)) this._error = this._changeFailure(error);
    }
    // Replaces an error of the change itself, because nothing else can be done until the page is
    // closed.
    if (this.closeFailed) {
      this._error = context.tr(
        '授权页未能关闭，请重试关闭后继续',
        'Could not close authorization. Try closing it again before continuing.',
      );
    }
    this._setBusy(false);
    // Comes after _setBusy, so the owner hears that the block has ended before it hears of the
    // change.
    if (changed && !this.blocked && !this.disposed) this._options.onChanged?.();
  }

  private _openForm(name: string, Form: typeof PhoneBindingPage): Change {
    return async (coordinator, identities) => {
      // The flow lasts as long as the form: push is awaited, so the coordinator stays in use until
      // the page closes.
      await this._context.navigator.push(name, () => <Form coordinator={coordinator} identities={identities} />);
      // A new password comes with new tokens for the same account.
      if (this._scope.userId === this._session.scope.userId) this._scope = this._session.scope;
    };
  }

  /** A tap that comes before the service's first answer waits for it. Says so when the method can't be used. */
  private async _isOffered(provider: 'phoneSms' | 'wechat' | 'apple'): Promise<boolean> {
    const { capabilities, failure } = this._capabilities;
    // A known answer is used at once and a known failure is not waited on. Only when neither is
    // there does the tap wait, and an error during that wait counts as unavailable.
    const known = capabilities ?? (failure ? undefined : await this._login.loadCapabilities().catch(() => undefined));
    // SMS needs no native kit. For the others, an error while asking counts as not usable.
    const usable = provider === 'phoneSms' || (await this._login.canUseNative(provider).catch(() => false));
    // Another page may have opened during the waits. Then the tap is dropped without a toast, so
    // two quick taps on the phone's row don't stack two forms.
    if (this.disposed || !this._context.isTopRoute) return false;
    if (usable && known?.provider(provider).enabled) return true;
    this._toast('当前设备暂不可用，请使用其他登录方式', 'Unavailable on this device. Use another sign-in method.');
    return false;
  }

  private _confirmUnlink({ provider }: BoundIdentity): Promise<boolean> {
    const { tr } = this._context;
    const name = providerName(this._context, provider);
    return confirmWithDialog(this._context, {
      key: 'identity-unbind-confirm',
      title: tr(`解除${name}绑定？`, `Unlink ${name}?`),
      text: tr(
        `解绑后将无法使用${name}登录当前账号。`,
        `Unlinking removes ${name} as a sign-in method for this account.`,
      ),
      confirmLabel: tr('解绑', 'Unlink'),
      danger: true,
      confirmKey: 'identity-unbind-confirm-ok',
      cancelKey: 'identity-unbind-cancel',
    });
  }

  /**
   * The pending text needs both conditions: the write had gone out, and the error leaves open
   * whether it took effect. A clear refusal keeps its own text even after the write.
   */
  private _changeFailure(error: unknown): string {
    const text = failureText(this._context, failureOf(error), 'Could not update your sign-in methods. Try again.');
    if (!this._submitted || !leavesInDoubt(error)) return text;
    return this._context.tr(
      '操作结果待确认，请先刷新身份列表，不要重复提交。',
      'The result is pending. Refresh your sign-in methods before trying again.',
    );
  }

  private _setBusy(busy: boolean): void {
    this._busy = busy;
    this.notifyListeners();
    // Listeners are told first. The owner's callback is left out once the state is disposed.
    if (!this.disposed) this._options.onBlockedChanged?.(this.blocked);
  }

  private _toast(chinese: string, english: string): void {
    showVunaToast(this._context, this._context.tr(chinese, english));
  }
}
