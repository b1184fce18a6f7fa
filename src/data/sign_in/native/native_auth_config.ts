import { parseUrl } from '../../../common/parse_url.ts';

/** What the build knows of the app's registrations with the carriers' kit and with WeChat. */
export interface NativeAuthConfig {
  readonly oneclickAppKey: string;
  readonly oneclickChannel: string;
  readonly wechatAppId: string;
  readonly wechatUniversalLink: string;
}

export const nativeAuthConfig: NativeAuthConfig = {
  oneclickAppKey: import.meta.env?.VITE_ONECLICK_APP_KEY ?? '',
  oneclickChannel: 'production',
  wechatAppId: import.meta.env?.VITE_WECHAT_APP_ID ?? '',
  wechatUniversalLink: import.meta.env?.VITE_WECHAT_UNIVERSAL_LINK ?? '',
};

/** What every driver is made with. */
export interface DriverOptions {
  readonly config: NativeAuthConfig;
  readonly platform: string;
  /** No kit is touched while this is false. */
  readonly consentAllowed: () => boolean;
}

/** How long one call to a kit may take, unless it waits for the reader. */
export const callLimit = 8000;

export function oneclickConfigured({ config, platform }: DriverOptions): boolean {
  return isPhone(platform) && /^[a-fA-F0-9]{24}$/.test(config.oneclickAppKey) && config.oneclickChannel.trim() !== '';
}

export function wechatConfigured({ config, platform }: DriverOptions): boolean {
  const link = config.wechatUniversalLink;
  const isLinkBase = /^https:\/\/[^/?#@]+\/(?:[^?#]*\/)?$/.test(link) && parseUrl(link) !== undefined;
  return isPhone(platform) && /^wx[0-9a-fA-F]{16}$/.test(config.wechatAppId) && isLinkBase;
}

function isPhone(platform: string): boolean {
  return platform === 'ios' || platform === 'android';
}
