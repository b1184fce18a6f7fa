/*
 * Runs one Apple authorization at a time through the port and turns the answer into a credential.
 * Each authorization takes a number from a shared counter and compares it again after its waits;
 * closing raises that counter, so an attempt still waiting ends with undefined instead of an
 * error. A separate flag outlives the attempt itself: once the kit has been asked, a close must
 * succeed before the next authorization can start.
 */
import { TimeoutError, withTimeLimit } from '../../../common/async/time_limit.ts';
import { ApiException, SessionChangedException } from '../../api/api_exception.ts';
import { serviceCode } from '../../api/service_code.ts';
import type { AuthCredential, AuthProvider } from '../auth_provider.ts';
import type { AuthAttempt } from '../auth_replies.ts';
import { isNonce } from '../auth_replies.ts';
import type { SignInWithApplePort } from './apple_port.ts';
import type { DriverOptions } from './native_auth_config.ts';
import { callLimit } from './native_auth_config.ts';
import type { NativeAuthDriver } from './native_auth_driver.ts';

const answerLimit = 120_000;

/** Signs in with the device's Apple ID; on iOS only. */
export class AppleAuthDriver implements NativeAuthDriver {
  private _generation = 0;
  /** From an authorization's start until Apple has confirmed that its sheet is gone. */
  private _authorizing = false;
  private _closing: Promise<void> | undefined;

  constructor(
    private readonly _options: DriverOptions,
    private readonly _port: SignInWithApplePort,
  ) {}

  async available(provider: AuthProvider): Promise<boolean> {
    return this._serves(provider);
  }

  async authorize(provider: AuthProvider, { state, nonce }: AuthAttempt): Promise<AuthCredential | undefined> {
    if (!this._serves(provider))
      throw new ApiException(serviceCode.methodUnavailable, 'Apple 登录暂未配置，请使用其他方式');
    // Still set after an attempt that returned a credential, was cancelled or failed, because only
    // a confirmed close clears it.
    if (this._authorizing) throw new ApiException(-1, '请先关闭当前授权');
    if (!state || !isNonce(nonce)) throw new ApiException(serviceCode.invalidCredential, 'Apple 授权参数不完整');
    const generation = ++this._generation;
    const check = () => {
      if (generation !== this._generation) throw new SessionChangedException();
      if (!this._options.consentAllowed()) throw new ApiException(-1, '请先同意隐私政策');
    };
    // Runs before the flag is set, so that missing consent leaves nothing to close.
    check();
    this._authorizing = true;
    try {
      if (!(await withTimeLimit(this._port.isAvailable(), callLimit)))
        throw new ApiException(serviceCode.methodUnavailable, '此设备不支持 Apple 登录');
      check();
      const answer = await withTimeLimit(this._port.authorize(state, nonce), answerLimit);
      // Comes before any look at the answer: tokens that arrive after a close or a withdrawn
      // consent are dropped.
      check();
      if (!answer) return undefined;
      if (answer.state !== state)
        throw new ApiException(serviceCode.invalidCredential, 'Apple 授权回调不匹配，请重新登录');
      return {
        provider,
        fields: { identity_token: answer.identityToken, authorization_code: answer.authorizationCode, state },
      };
    } catch (error) {
      // Tested first, since a closed attempt ends quietly whatever it was that failed, a timeout
      // included.
      if (generation !== this._generation) return undefined;
      if (error instanceof ApiException) throw error;
      if (error instanceof TimeoutError) throw new ApiException(serviceCode.unproven, 'Apple 授权超时，请重新登录');
      throw new ApiException(serviceCode.invalidCredential, 'Apple 授权失败，请重新选择登录方式');
    }
  }

  close(): Promise<void> {
    // Callers that overlap share one cancel. The field is emptied afterwards, so a failed close
    // can be tried again.
    return (this._closing ??= this._close().finally(() => (this._closing = undefined)));
  }

  private _serves(provider: AuthProvider): boolean {
    return provider === 'apple' && this._options.platform === 'ios';
  }

  private async _close(): Promise<void> {
    // Raised before the cancel is sent, so a waiting attempt is overtaken even when the sheet
    // won't go.
    this._generation++;
    if (!this._authorizing) return;
    // A timeout or a rejection counts as not gone; the flag then stays set and keeps refusing new
    // attempts.
    const gone = await withTimeLimit(this._port.cancel(), callLimit).catch(() => false);
    if (!gone) throw new ApiException(serviceCode.unproven, 'Apple 授权页尚未关闭，请关闭后重试');
    this._authorizing = false;
  }
}
