/*
 * Puts the separate sign-in drivers behind one, and sees to it that they don't run into each
 * other. An authorization marks its driver as active, and just a close that succeeds takes the
 * mark away, so the order is authorize, close, authorize. Authorizations, probes and closes raise
 * a shared generation number; whoever waited on a kit compares it afterwards and drops a result
 * that has been overtaken. Consent is asked for before a start and again before a result is handed
 * out.
 */
import { Emitter } from '../../../common/async/emitter.ts';
import { TimeoutError, withTimeLimit } from '../../../common/async/time_limit.ts';
import { ApiException } from '../../api/api_exception.ts';
import { serviceCode } from '../../api/service_code.ts';
import type { AuthCredential, AuthProvider } from '../auth_provider.ts';
import type { AuthAttempt } from '../auth_replies.ts';
import type { JVerificationAuthDriver } from './jverification_auth_driver.ts';
import type { LoginLayout } from './login_layout.ts';
import type {
  NativeAuthDriver,
  NativeLoginAvailability,
  NativeLoginPageAction,
  NativeLoginPresentationDriver,
} from './native_auth_driver.ts';
import type { WechatAuthDriver } from './wechat_auth_driver.ts';

export interface ProviderDrivers extends Partial<Record<AuthProvider, NativeAuthDriver>> {
  readonly phoneOneclick?: JVerificationAuthDriver;
  readonly wechat?: WechatAuthDriver;
}

const probeLimit = 6000;
const nothing: NativeLoginAvailability = { oneclick: false, wechat: false };

/** The kits' drivers as one: a single authorization at a time, and none without the reader's consent. */
export class SdkNativeAuthDriver implements NativeAuthDriver, NativeLoginPresentationDriver {
  readonly loginPageActions: Emitter<NativeLoginPageAction>;
  readonly loginAgreementChanges: Emitter<boolean>;
  /** From an authorization's start until it has been closed. */
  private _active: NativeAuthDriver | undefined;
  private _closing: Promise<void> | undefined;
  /** Rises with everything that overtakes an authorization or a probe. */
  private _generation = 0;
  private _revoked = false;

  constructor(
    private readonly _drivers: ProviderDrivers,
    private readonly _consentAllowed: () => boolean,
  ) {
    // The one-tap driver's own emitters are passed on. Without that driver, fresh ones take their
    // place, so that listeners can be attached all the same.
    this.loginPageActions = _drivers.phoneOneclick?.loginPageActions ?? new Emitter();
    this.loginAgreementChanges = _drivers.phoneOneclick?.loginAgreementChanges ?? new Emitter();
  }

  configureLoginPresentation(layout: LoginLayout, agreed: boolean): void {
    this._drivers.phoneOneclick?.configureLoginPresentation(layout, agreed);
  }

  async available(provider: AuthProvider): Promise<boolean> {
    return this._drivers[provider]?.available(provider) ?? false;
  }

  async authorize(provider: AuthProvider, attempt: AuthAttempt): Promise<AuthCredential | undefined> {
    if (this._active || this._closing) throw new ApiException(-1, '请先关闭当前授权');
    if (!this._allowed) throw new ApiException(-1, '请先同意隐私政策');
    const driver = this._drivers[provider];
    if (!driver) throw new ApiException(serviceCode.methodUnavailable, '此登录方式暂不可用');
    // Set before the first wait, so a second call is refused at once. It stays after a success, a
    // cancel or a failure, until close has worked.
    this._active = driver;
    const generation = ++this._generation;
    const credential = await driver.authorize(provider, attempt);
    // A credential that arrives after a close or after consent was withdrawn becomes undefined. A
    // failure is passed on either way.
    return this._holds(generation) ? credential : undefined;
  }

  /** With no authorization open, it releases what a probe has prepared. */
  close(): Promise<void> {
    // Calls that come during a close get the same promise. It is forgotten once settled, so a
    // close that failed can be tried again.
    return (this._closing ??= this._close().finally(() => (this._closing = undefined)));
  }

  async probeLoginAvailability(oneclick: boolean, wechat: boolean): Promise<NativeLoginAvailability> {
    if (!this._allowed || this._active || this._closing) return nothing;
    // A newer probe overtakes an older one too, and the older then reports both methods as
    // missing.
    const generation = ++this._generation;
    const { phoneOneclick: carrier, wechat: messenger } = this._drivers;
    const found = await Promise.all([
      oneclick && carrier ? probe(carrier, carrier.prepareLogin()) : false,
      wechat && messenger ? probe(messenger, messenger.installedForLogin()) : false,
    ]);
    return this._holds(generation) ? { oneclick: found[0], wechat: found[1] } : nothing;
  }

  /** For good. Tries every kit before it tells of the first failure. */
  async revokePrivacyConsent(): Promise<void> {
    this._revoked = true;
    const { phoneOneclick, wechat, apple } = this._drivers;
    const failures: unknown[] = [];
    const steps = [
      () => this.close(),
      () => phoneOneclick?.revokePrivacyConsent(),
      () => wechat?.close(),
      () => apple?.close(),
    ];
    // One after another, and a step that fails does not stop the next. A driver that isn't there
    // gives undefined and is passed over.
    for (const step of steps) await step()?.catch((error: unknown) => failures.push(error));
    if (failures.length > 0) throw failures[0];
  }

  private get _allowed(): boolean {
    return !this._revoked && this._consentAllowed();
  }

  private _holds(generation: number): boolean {
    return generation === this._generation && this._allowed;
  }

  private async _close(): Promise<void> {
    // Raised before the wait, so that a credential which comes while the page is closing is
    // already void.
    this._generation++;
    // If this throws, the next line is not reached: the authorization still counts as open, and
    // new ones are refused.
    await (this._active ?? this._drivers.phoneOneclick)?.close();
    this._active = undefined;
  }
}

function probe(driver: NativeAuthDriver, ready: Promise<boolean>): Promise<boolean> {
  // The limit does not stop the preparation itself, so after a timeout the driver is closed to
  // release what it may still get ready. Other failures just count as not available.
  return withTimeLimit(ready, probeLimit).catch((error: unknown) => {
    // What won't close now is closed again when the sign-in page goes.
    if (error instanceof TimeoutError) driver.close().catch(() => {});
    return false;
  });
}
