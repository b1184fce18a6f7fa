/*
 * Fetches the sign-in capabilities through the session and keeps them until their time is up.
 * `load` gives the kept ones while they are fresh and otherwise joins or starts a request;
 * `refresh` forces a new one.
 */
import { ApiException } from '../api/api_exception.ts';
import { serviceCode } from '../api/service_code.ts';
import { loginCapabilities } from '../session/login_requests.ts';
import type { SessionManager } from '../session/session_manager.ts';
import { AuthCapabilities } from './auth_capabilities.ts';

/** Keeps the capabilities as long as the service allows; all callers share one request. */
export class CapabilityCache {
  private _latest: AuthCapabilities | undefined;
  private _freshUntil = 0;
  private _request: Promise<AuthCapabilities> | undefined;

  constructor(
    private readonly _session: SessionManager,
    private readonly _onArrival: () => void,
  ) {}

  get latest(): AuthCapabilities | undefined {
    return this._latest;
  }

  async load(): Promise<AuthCapabilities> {
    if (this._latest && Date.now() < this._freshUntil) return this._latest;
    // The request is forgotten when it ends, also when it fails, so a failure isn't kept and the
    // next call asks again.
    return (this._request ??= this._fetch().finally(() => (this._request = undefined)));
  }

  /** Gives what the service says after this call. */
  async refresh(): Promise<AuthCapabilities> {
    // A request already running may have been answered before this call, so it is waited out
    // first. Its failure doesn't matter here.
    await this._request?.catch(() => {});
    this._freshUntil = 0;
    return this.load();
  }

  private async _fetch(): Promise<AuthCapabilities> {
    const { platform } = this._session;
    if (platform !== 'ios' && platform !== 'android') {
      throw new ApiException(serviceCode.methodUnavailable, '请在 iOS 或 Android 客户端使用手机号登录');
    }
    const capabilities = AuthCapabilities.fromJson(await loginCapabilities(this._session, platform));
    this._latest = capabilities;
    // An age of 300 keeps them for 300,000 ms; with 0 the next `load` asks again.
    this._freshUntil = Date.now() + capabilities.cacheMaxAge * 1000;
    // Called after the fields are set, so a listener that reads `latest` finds the new
    // capabilities.
    this._onArrival();
    return capabilities;
  }
}
