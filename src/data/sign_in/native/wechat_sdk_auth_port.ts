import { asObject } from '../../../common/json_values.ts';
import type { HostChannel } from '../../../platform/host_channel.ts';
import type { NativeAuthConfig } from './native_auth_config.ts';

export const wechatChannel = 'vuna/wechat_auth';

/** One answer of WeChat. */
export interface WechatAuthorization {
  /** 0: authorized; -2: the reader cancelled. */
  readonly errCode: unknown;
  readonly code: unknown;
  readonly state: unknown;
}

/** WeChat's kit behind the native app. */
export class WechatSdkAuthPort {
  constructor(private readonly _channel: HostChannel) {}

  register({ wechatAppId: appId, wechatUniversalLink: universalLink }: NativeAuthConfig): Promise<boolean> {
    return this._ask('register', { appId, universalLink });
  }

  isInstalled(): Promise<boolean> {
    return this._ask('isInstalled');
  }

  /** True when WeChat has opened; its answer comes through `subscribe`. */
  authorize(scope: string, state: string): Promise<boolean> {
    return this._ask('authorize', { scope, state, automatic: false });
  }

  /** Returns the function that ends it. */
  subscribe(listener: (answer: WechatAuthorization) => void): () => void {
    this._channel.setHandler((method, args) => {
      const { errCode, code, state } = asObject(args) ?? {};
      if (method === 'authorization') listener({ errCode, code, state });
    });
    return () => this._channel.setHandler(undefined);
  }

  private async _ask(method: string, args?: object): Promise<boolean> {
    return (await this._channel.invoke(method, args)) === true;
  }
}
