/*
 * Sends the one-tap sign-in calls over a host channel and reduces their loose replies to a number
 * or a boolean. A reply that is no object counts as an empty one, and so ends as -1 or false.
 * configureLoginPage just stores a layout and the tick; configureAuthorization builds a page from
 * them, starts to listen and sends it, and authorize then names that page by its number. So a page
 * has to be configured before authorize is called.
 */
import type { JsonObject } from '../../../common/json_values.ts';
import { asObject } from '../../../common/json_values.ts';
import type { HostChannel } from '../../../platform/host_channel.ts';
import { ApiException } from '../../api/api_exception.ts';
import { serviceCode } from '../../api/service_code.ts';
import { LoginLayout } from './login_layout.ts';
import type { NativeLoginPageAction } from './native_auth_driver.ts';
import { oneclickPage } from './oneclick_page.ts';

export const oneclickChannel = 'vuna/oneclick_auth';

export interface PageCallbacks {
  onAction(action: NativeLoginPageAction): void;
  onAgreement(ticked: boolean): void;
}

const [boxTicked, boxCleared] = [6, 7];

/** The carriers' kit behind the native app: one method for each of its calls, which answer `{ result }` or `{ code }`. */
export class JVerificationSdkPort {
  /**
   * Lets a page be built even when configureLoginPage was never called.
   */
  private _layout = LoginLayout.compute({ width: 390, height: 844, topInset: 44, bottomInset: 34, ios: false });
  private _agreed = false;
  private _pageSequence = 0;

  constructor(private readonly _channel: HostChannel) {}

  /** 8000: ready. */
  async initialize(appKey: string, channel: string): Promise<number> {
    await this._call('setDebugMode', { enabled: false });
    return codeOf(
      await this._call('setup', { appKey, channel, timeout: 8000, useAdvertisingId: false, switchWifi: false }),
    );
  }

  async setCollectionAllowed(allowed: boolean): Promise<void> {
    const { result } = await this._call('setCollectionAllowed', { allowed });
    // The reply must echo the flag. Forbidding collection succeeds with `{ result: false }`, which
    // _ask would take for a refusal; a reply without a result fails both ways.
    if (result !== allowed) throw new ApiException(serviceCode.methodFailed, '一键登录隐私设置未完成');
  }

  canVerify(): Promise<boolean> {
    return this._ask('canVerify');
  }

  /** 7000: the number is ready. */
  async preLogin(): Promise<number> {
    return codeOf(await this._call('preLogin', { timeout: 6000, smsFallback: false }));
  }

  configureLoginPage(layout: LoginLayout, agreed: boolean): void {
    this._layout = layout;
    this._agreed = agreed;
  }

  /** Installs the next page. What the reader does on an earlier one is no longer heard. */
  async configureAuthorization(callbacks: PageCallbacks): Promise<void> {
    const sequence = ++this._pageSequence;
    const { page, actions } = oneclickPage(this._layout, this._agreed, sequence);
    // Set before the page is sent, so that an event which comes while configurePage is still under
    // way finds its listener.
    this._channel.setHandler((method, args) => {
      const { id, code, page: tag } = asObject(args) ?? {};
      // The ids hold the page's number: a late click on `vuna-close-1` is not in the map of page 2
      // and does nothing.
      const action = method === 'viewClicked' ? actions.get(String(id)) : undefined;
      if (action) callbacks.onAction(action);
      const isOurs = method === 'pageEvent' && tag === sequence;
      if (isOurs && (code === boxTicked || code === boxCleared)) callbacks.onAgreement(code === boxTicked);
    });
    if (!(await this._ask('configurePage', page)))
      throw new ApiException(serviceCode.methodFailed, '一键登录页面配置未完成');
  }

  clearPageListeners(): void {
    this._channel.setHandler(undefined);
  }

  /** Shows the page until the reader acts. 6000: the message is the token; 6002: cancelled. */
  async authorize(): Promise<{ readonly code: number; readonly message: unknown }> {
    const settings = { autoDismiss: false, timeout: 8000, smsFallback: false, page: this._pageSequence };
    const reply = await this._call('authorize', settings);
    return { code: codeOf(reply), message: reply['message'] };
  }

  dismiss(): Promise<boolean> {
    return this._ask('dismiss');
  }

  async clearCache(): Promise<void> {
    if (!(await this._ask('clearCache'))) throw new ApiException(serviceCode.methodFailed, '一键登录缓存清理未完成');
  }

  private async _ask(method: string, args?: object): Promise<boolean> {
    // Strictly true: a missing result, 1 or 'true' all count as no. A call that fails still
    // rejects.
    return (await this._call(method, args))['result'] === true;
  }

  private async _call(method: string, args?: object): Promise<JsonObject> {
    return asObject(await this._channel.invoke(method, args)) ?? {};
  }
}

function codeOf({ code }: JsonObject): number {
  // 8000 stays 8000, while '8000', 2.5 or no code at all gives -1, so callers can compare without
  // checking the type.
  return Number.isInteger(code) ? (code as number) : -1;
}
