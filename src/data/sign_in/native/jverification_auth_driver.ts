import { Emitter } from '../../../common/async/emitter.ts';
import { TimeoutError, withTimeLimit } from '../../../common/async/time_limit.ts';
import { ApiException } from '../../api/api_exception.ts';
import { serviceCode } from '../../api/service_code.ts';
import type { AuthCredential, AuthProvider } from '../auth_provider.ts';
import type { JVerificationSdkPort, PageCallbacks } from './jverification_sdk_port.ts';
import type { LoginLayout } from './login_layout.ts';
import type { DriverOptions } from './native_auth_config.ts';
import { callLimit, oneclickConfigured } from './native_auth_config.ts';
import type { NativeAuthDriver, NativeLoginPageAction, NativeLoginPresentationDriver } from './native_auth_driver.ts';

const preLoginLimit = 3000;

const failure = (message: string) => new ApiException(serviceCode.methodFailed, message);
const noConsent = () => new ApiException(serviceCode.methodUnavailable, '请先同意隐私政策后再使用一键登录');

/** Signs in with the number of the SIM card, through the carriers' kit and its own page. */
export class JVerificationAuthDriver implements NativeAuthDriver, NativeLoginPresentationDriver {
  /** An action arrives after its page has been closed. */
  readonly loginPageActions = new Emitter<NativeLoginPageAction>();
  readonly loginAgreementChanges = new Emitter<boolean>();
  /** The preparation or the authorization that is under way. */
  private _use: AbortController | undefined;
  private _preparing: Promise<boolean> | undefined;
  private _prepared = false;
  /** The kit has been used since it was last released. */
  private _nativeActive = false;
  private _pageShown = false;
  private _lastCall: Promise<unknown> | undefined;
  private _releasing: Promise<void> | undefined;

  constructor(
    private readonly _options: DriverOptions,
    private readonly _port: JVerificationSdkPort,
  ) {}

  async available(provider: AuthProvider): Promise<boolean> {
    return provider === 'phoneOneclick' && oneclickConfigured(this._options);
  }

  configureLoginPresentation(layout: LoginLayout, agreed: boolean): void {
    this._port.configureLoginPage(layout, agreed);
  }

  /** Fetches the number ahead of time; false where the SIM card or the network don't allow it. */
  prepareLogin(): Promise<boolean> {
    return (this._preparing ??= this._prepare()
      .catch(() => false)
      .finally(() => (this._preparing = undefined)));
  }

  /** Leaves the page open: `close` takes it away. */
  async authorize(provider: AuthProvider): Promise<AuthCredential | undefined> {
    if (provider !== 'phoneOneclick' || !oneclickConfigured(this._options)) {
      throw new ApiException(serviceCode.methodUnavailable, '一键登录暂未配置，请使用短信或账号密码');
    }
    if (this._use || this._releasing || (this._nativeActive && !this._prepared)) {
      throw new ApiException(serviceCode.signInOvertaken, '请先关闭上一次一键登录授权页');
    }
    if (!this._options.consentAllowed()) throw noConsent();
    const isSetUp = this._prepared;
    this._prepared = false;
    const { signal } = (this._use = new AbortController());
    try {
      await this._fetchNumber(signal, isSetUp);
      await this._step(signal, () => this._port.configureAuthorization(this._callbacks), callLimit);
      this._pageShown = true;
      const { code, message: token } = await this._step(signal, () => this._port.authorize());
      if (code === 6002) return undefined;
      if (code !== 6000 || typeof token !== 'string' || token.trim() === '' || token.length > 16384) {
        throw failure('一键登录授权未完成，请使用短信登录');
      }
      this.loginAgreementChanges.emit(true);
      return { provider, fields: { login_token: token } };
    } catch (error) {
      if (signal.aborted) return undefined;
      if (error instanceof ApiException) throw error;
      throw failure(
        error instanceof TimeoutError ? '一键登录超时，请使用短信登录' : '一键登录暂不可用，请使用短信登录',
      );
    } finally {
      if (!signal.aborted) this._use = undefined;
    }
  }

  /** A release that takes too long fails its callers, and goes on. */
  async close(): Promise<void> {
    this._use?.abort();
    this._use = undefined;
    this._prepared = false;
    if (!this._nativeActive) return;
    this._releasing ??= this._release().finally(() => (this._releasing = undefined));
    await withTimeLimit(this._releasing, callLimit);
  }

  /** The kit loses its leave to collect data even when its page won't close. */
  async revokePrivacyConsent(): Promise<void> {
    const withdrawn = this._nativeActive && withTimeLimit(this._port.setCollectionAllowed(false), callLimit);
    for (const step of await Promise.allSettled([this.close(), withdrawn])) {
      if (step.status === 'rejected') throw step.reason;
    }
  }

  private readonly _callbacks: PageCallbacks = {
    onAction: (action) => {
      if (!this._pageShown || this._releasing) return;
      this.close().then(
        () => this._use ?? this.loginPageActions.emit(action),
        // The page is still there, and the reader can choose again.
        () => {},
      );
    },
    onAgreement: (ticked) => {
      if (this._pageShown && !this._releasing) this.loginAgreementChanges.emit(ticked);
    },
  };

  private async _prepare(): Promise<boolean> {
    const { _options: options } = this;
    if (!oneclickConfigured(options) || !options.consentAllowed() || this._use || this._releasing) return false;
    if (this._nativeActive) await this.close();
    const { signal } = (this._use = new AbortController());
    try {
      await this._fetchNumber(signal, false);
    } catch {
      if (!signal.aborted) await this.close();
      return false;
    }
    this._use = undefined;
    return (this._prepared = true);
  }

  private async _fetchNumber(signal: AbortSignal, isSetUp: boolean): Promise<void> {
    const { _port: port } = this;
    const { oneclickAppKey, oneclickChannel } = this._options.config;
    const step = <T>(call: () => Promise<T>, limit = callLimit) => this._step(signal, call, limit);
    if (!isSetUp) {
      await step(() => port.setCollectionAllowed(true));
      const code = await step(() => port.initialize(oneclickAppKey, oneclickChannel));
      if (code !== 8000) throw failure('一键登录初始化失败，请使用短信登录');
    }
    if (!(await step(() => port.canVerify()))) throw failure('当前网络或设备不支持一键登录，请使用短信登录');
    if ((await step(() => port.preLogin(), preLoginLimit)) !== 7000) throw failure('本机号码预取失败，请使用短信登录');
  }

  /** One call to the kit. A close ends the waiting for it, not the call. */
  private async _step<T>(signal: AbortSignal, call: () => Promise<T>, limit?: number): Promise<T> {
    signal.throwIfAborted();
    if (!this._options.consentAllowed()) throw noConsent();
    this._nativeActive = true;
    const answer = call();
    this._lastCall = answer.catch(() => {});
    const closed = new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
    const ended = Promise.race([answer, closed]);
    const result = await (limit === undefined ? ended : withTimeLimit(ended, limit));
    signal.throwIfAborted();
    if (!this._options.consentAllowed())
      throw new ApiException(serviceCode.methodUnavailable, '隐私同意已撤回，请重新确认后再登录');
    return result;
  }

  /** Tries every step, and tells of the first that failed. */
  private async _release(): Promise<void> {
    const { _port: port } = this;
    const failures: string[] = [];
    if (this._pageShown) {
      await port.dismiss().then(
        (gone) => gone || failures.push('授权页尚未关闭，请重试关闭'),
        () => failures.push('授权页关闭未确认，请重试关闭'),
      );
    } else {
      // A call that is still running would fill the kit again after it was cleared.
      await this._lastCall;
    }
    await port.setCollectionAllowed(false).catch(() => failures.push('一键登录隐私设置未完成'));
    await port.clearCache().catch(() => failures.push('一键登录缓存清理未完成'));
    if (failures[0] !== undefined) throw failure(failures[0]);
    port.clearPageListeners();
    this._nativeActive = this._pageShown = false;
    this._lastCall = undefined;
  }
}
