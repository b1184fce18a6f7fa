import { SerialQueue } from '../../common/async/serial_queue.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { clamp } from '../../common/clamp.ts';
import { logFailure } from '../../common/debug_log.ts';
import { ApiException, SessionChangedException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import { fetchMe, logout } from '../session/account_calls.ts';
import { insist } from '../session/insist.ts';
import { leaveGoneSession } from '../session/login_requests.ts';
import type { SessionManager } from '../session/session_manager.ts';
import { isSessionGone } from '../session/token_request.ts';
import type { ActionFailure } from './account_action.ts';
import { failureOf } from './account_action.ts';
import type { AuthCapabilities } from './auth_capabilities.ts';
import type { AuthOutcome, AuthProvider } from './auth_provider.ts';
import { CapabilityCache } from './capability_cache.ts';
import type { NativeAuthDriver } from './native/native_auth_driver.ts';
import { presentationOf, unavailableNativeAuthDriver } from './native/native_auth_driver.ts';
import { isConsentDeclined, PolicyConsent } from './policy_consent.ts';
import { checkPhone, checkResendTime, isSmsCode } from './sign_in_calls.ts';
import { completeSignIn, confirmStatus } from './sign_in_completion.ts';
import type { ConfirmSwitch, DeviceSelector, RunHost, WorkingPhase } from './sign_in_run.ts';
import { SignInRun } from './sign_in_run.ts';
import { SignInSetup } from './sign_in_setup.ts';
import { sendSignInCode, signInByCode, signInByPassword, signInNatively } from './sign_in_steps.ts';

const restingPhases = ['idle', 'authed', 'failed', 'cancelled', 'statusUnknown'] as const;

/** `statusUnknown` is left by `retryStatus`, `cancel` or `signOut`, or when the session changes. */
export type LoginPhase = WorkingPhase | (typeof restingPhases)[number];

/** What there is to say about the phase; the page words it. */
export type LoginNotice = ActionFailure | 'pageClosed' | 'agreementsDeclined';

/** The right to change the account's identities. Nobody else gets it, and nobody signs in, until it is released. */
export interface IdentityLease {
  /** Its holder is done with it, though `release` may have failed. */
  readonly isOver: boolean;
  /** Fails, and can be tried again, while a native page won't close. */
  release(): Promise<void>;
}

/** The one place through which every sign-in of a session runs: one at a time, with a phase for the page to show. */
export class LoginCoordinator extends ChangeNotifier {
  readonly driver: NativeAuthDriver;
  readonly consent: PolicyConsent;
  /** Lent by the sign-in page while it shows. */
  deviceSelector: DeviceSelector | undefined;
  requireCurrentAccount = false;
  private readonly _cache: CapabilityCache;
  private readonly _host: RunHost;
  private readonly _nativeCloses = new SerialQueue();
  private _closesUnderWay = 0;
  private _phase: LoginPhase = 'idle';
  private _notice: LoginNotice | undefined;
  private _identityLease: IdentityLease | undefined;
  private _run: SignInRun | undefined;
  /** The step of the run that is under way; it goes on when the page closes. */
  private _step: Promise<unknown> | undefined;
  private _smsResendAt = 0;

  private constructor(readonly session: SessionManager) {
    super();
    const setup = SignInSetup.of(session);
    setup.endings.own(this);
    this.driver = setup.driver ?? unavailableNativeAuthDriver;
    this._cache = new CapabilityCache(session, () => this.notifyListeners());
    this.consent = new PolicyConsent(setup, this._cache);
    this._host = {
      session,
      consent: this.consent,
      deviceSelector: () => this.deviceSelector,
      closeNative: () => this._closeNative(),
      enter: (phase) => this._set(phase),
    };
    session.addListener(this._followSession);
  }

  static forSession(session: SessionManager): LoginCoordinator {
    return (SignInSetup.of(session).coordinator ??= new LoginCoordinator(session));
  }

  get platform(): string {
    return this.session.platform;
  }

  get phase(): LoginPhase {
    return this._phase;
  }

  get notice(): LoginNotice | undefined {
    return this._notice;
  }

  get busy(): boolean {
    return !restingPhases.some((phase) => phase === this._phase);
  }

  /** The session holds an account's new tokens, and only the service's word on them is missing. */
  get awaitsConfirmation(): boolean {
    return this._phase === 'statusUnknown' && this._run?.pending?.step === 'installed';
  }

  get credentialCheckBusy(): boolean {
    return this.busy || this._identityLease !== undefined || this._closesUnderWay > 0;
  }

  async leaseIdentities(): Promise<IdentityLease> {
    if (this._identityLease?.isOver) await this._identityLease.release();
    // The reader may have left the sign-in page before the account was confirmed, and has no reason to open it again.
    if (this.awaitsConfirmation) await this.retryStatus();
    if (this._identityLease || this.busy || this._phase === 'statusUnknown')
      throw new ApiException(-1, '账号操作正在进行，请稍后重试');
    if (this.session.status !== 'authed') throw new ApiException(serviceCode.accountNeeded, '请先登录正式账号');
    const lease = {
      isOver: false,
      release: async () => {
        lease.isOver = true;
        if (this._identityLease === lease) await this.driver.close();
        if (this._identityLease === lease) this._setLease(undefined);
      },
    };
    this._setLease(lease);
    return lease;
  }

  /** The latest that arrived, however old. */
  get capabilities(): AuthCapabilities | undefined {
    return this._cache.latest;
  }

  loadCapabilities(): Promise<AuthCapabilities> {
    return this._cache.load();
  }

  currentPolicyCapabilities(): Promise<AuthCapabilities> {
    return this.consent.currentCapabilities();
  }

  requiresPolicyConsent(capabilities: AuthCapabilities): boolean {
    return this.consent.isRequired(capabilities);
  }

  /** False wherever there is no kit. Asking touches none, so it may be done before newer agreements are accepted. */
  async canUseNative(provider: AuthProvider): Promise<boolean> {
    if ((provider === 'apple' && this.platform !== 'ios') || !(await this.driver.available(provider))) return false;
    const { capabilities } = this;
    return !capabilities || !this.requiresPolicyConsent(capabilities) || capabilities.provider(provider).enabled;
  }

  /** Gives the seconds until another code may be asked for. */
  async sendSms(phone: string, consented: boolean): Promise<number> {
    checkAgreement(consented);
    checkPhone(phone);
    checkResendTime(this._smsResendAt);
    this._checkFree('账号操作正在进行，请稍候');
    const holdBack = (seconds: number) => (this._smsResendAt = Date.now() + clamp(seconds, 1, 300) * 1000);
    return this._startRun(async (run) => {
      try {
        const wait = await sendSignInCode(run, phone);
        holdBack(wait);
        run.check();
        this._set('idle');
        return wait;
      } catch (error) {
        if (error instanceof ApiException && error.retryAfterSeconds !== undefined) holdBack(error.retryAfterSeconds);
        throw error;
      }
    });
  }

  async verifySms(code: string, confirmSwitch: ConfirmSwitch, consented: boolean): Promise<AuthOutcome> {
    checkAgreement(consented);
    if (!isSmsCode(code)) throw new ApiException(-1, '请输入6位短信验证码');
    this._checkFree();
    return this._take(this._run ?? new SignInRun(this._host), (run) => signInByCode(run, code, confirmSwitch));
  }

  async loginPassword(
    phone: string,
    password: string,
    confirmSwitch: ConfirmSwitch,
    consented: boolean,
  ): Promise<AuthOutcome> {
    checkAgreement(consented);
    checkPhone(phone, serviceCode.invalidInput);
    this._checkFree();
    return this._startRun((run) => signInByPassword(run, phone, password, confirmSwitch));
  }

  async loginNative(provider: AuthProvider, confirmSwitch: ConfirmSwitch, consented: boolean): Promise<AuthOutcome> {
    // The carrier's page has a box of its own to tick.
    checkAgreement(consented || (provider === 'phoneOneclick' && presentationOf(this.driver) !== undefined));
    this._checkFree();
    return this._startRun(async (run) => {
      await this.consent.ensure(await this.currentPolicyCapabilities(), run.check);
      if (!(await this.canUseNative(provider)))
        throw new ApiException(serviceCode.methodUnavailable, '此登录方式暂不可用，请使用短信或账号密码');
      return signInNatively(run, this.driver, provider, confirmSwitch);
    });
  }

  /** Goes on where the status became unknown, with the very same request. */
  async retryStatus(): Promise<AuthOutcome> {
    if (this.busy) throw new ApiException(-1, '登录正在进行，请稍候');
    const run = this._run ?? new SignInRun(this._host);
    const { pending } = run;
    run.setDetached(false);
    if (this._step) {
      this._set('checking');
      return this._step as Promise<AuthOutcome>;
    }
    return this._take(run, async () => {
      if (pending?.step === 'sent') return completeSignIn(run, pending.request, pending.decision);
      if (this.session.status !== 'authed') throw new ApiException(-1, '请重新登录');
      return confirmStatus(run, pending?.scope ?? this.session.scope);
    });
  }

  /** Gives the run up, whatever it has reached. Tokens that still arrive are given back. */
  cancel(): Promise<void> {
    this._endRun('cancelled');
    return this._closeNative();
  }

  /** The page is going. A sign-in that may have happened is kept for the next visit; one by password never is. */
  async detach(): Promise<void> {
    const { _run: run } = this;
    if (!run?.pending || (run.pending.step === 'sent' && run.pending.decision === undefined)) return this.cancel();
    run.setDetached(true);
    this._set('statusUnknown', 'pageClosed');
    await this._closeNative();
  }

  /**
   * Ends with a guest's session. A guest stays the same one, with all that the service keeps for it, unless the sign-in
   * given up here has made an account of it: the session leaves that as soon as it hears of it.
   */
  async signOut(): Promise<void> {
    if (this.busy) throw new ApiException(-1, '登录正在进行，请稍候');
    if (this.session.status !== 'authed') {
      const { scope } = this.session;
      await this.cancel();
      void insist(
        () => fetchMe(this.session).then(() => {}),
        () => !scope.isCurrent(this.session),
      );
      return;
    }
    if (this._run?.pending?.step !== 'installed') this._endRun('cancelled');
    this._set('checking');
    try {
      await this._closeNative();
      await logout(this.session);
      this._endRun('cancelled');
    } catch (error) {
      if (this._run?.sessionHolds) this._set('statusUnknown', failureOf(error));
      else this._endRun('failed', failureOf(error));
      throw error;
    }
  }

  override dispose(): void {
    super.dispose();
    this.session.removeListener(this._followSession);
    this.cancel().catch(logFailure('A native page stays open'));
  }

  private _setLease(lease: IdentityLease | undefined): void {
    this._identityLease = lease;
    this.notifyListeners();
  }

  private _checkFree(whileBusy = '登录正在进行，请稍候'): void {
    if (this.disposed) throw new SessionChangedException();
    if (this.busy) throw new ApiException(-1, whileBusy);
    if (this._identityLease) throw new ApiException(-1, '账号操作正在进行，请稍候');
    if (this._phase === 'statusUnknown') throw new ApiException(-1, '请先重试确认账号状态或安全退出');
  }

  private _startRun<T>(step: (run: SignInRun) => Promise<T>): Promise<T> {
    const { session, requireCurrentAccount } = this;
    this._run?.end();
    return this._take(
      new SignInRun(this._host, requireCurrentAccount ? session.scope.userId : undefined),
      async (run) => {
        await this._nativeCloses.idle();
        if (requireCurrentAccount && session.status !== 'authed')
          throw new ApiException(serviceCode.accountNeeded, '请先登录正式账号');
        await run.open();
        return step(run);
      },
    );
  }

  /** Takes one step of a run, and sets the phase by its end unless the run was given up meanwhile. */
  private _take<T>(run: SignInRun, step: (run: SignInRun) => Promise<T>): Promise<T> {
    this._run = run;
    this._set('checking');
    const taken = step(run).then(
      async (result) => {
        if (this._run !== run) throw new SessionChangedException();
        this._step = undefined;
        if (result === 'success') this._endRun('authed');
        if (result === 'cancelled') await this.cancel();
        return result;
      },
      (error: unknown) => {
        if (this._run === run) this._fail(run, error);
        throw error;
      },
    );
    this._step = taken;
    return taken;
  }

  private _fail(run: SignInRun, error: unknown): void {
    this._step = undefined;
    // Else every further try would send the same dead token.
    if (isSessionGone(error) && run.sessionHolds) void leaveGoneSession(this.session, error);
    const declined = isConsentDeclined(error);
    if (run.pending && run.sessionHolds) {
      if (run.active) this._set('statusUnknown', declined ? 'agreementsDeclined' : failureOf(error));
      return;
    }
    const [phase, notice] =
      declined || !run.active ? (['cancelled'] as const) : (['failed', failureOf(error)] as const);
    // A mistyped code may be typed again.
    if (run.smsCode && run.sessionHolds) this._set(phase, notice);
    else this._endRun(phase, notice);
  }

  /** What was unknown about one session says nothing about the next. */
  private readonly _followSession = (): void => {
    if (this._phase === 'statusUnknown' && !this._run?.sessionHolds) this._endRun('idle');
  };

  private _endRun(phase: LoginPhase, notice?: LoginNotice): void {
    this._run?.end();
    this._run = undefined;
    this._step = undefined;
    this._set(phase, notice);
  }

  private _set(phase: LoginPhase, notice?: LoginNotice): void {
    this._phase = phase;
    this._notice = notice;
    this.notifyListeners();
  }

  private async _closeNative(): Promise<void> {
    this._closesUnderWay++;
    this.notifyListeners();
    try {
      await this._nativeCloses.run(() => this.driver.close());
    } finally {
      this._closesUnderWay--;
      this.notifyListeners();
    }
  }
}

function checkAgreement(consented: boolean): void {
  if (!consented) throw new ApiException(-1, '请先阅读并同意用户协议和隐私政策');
}
