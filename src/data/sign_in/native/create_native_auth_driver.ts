/*
 * Finds out which of three native kits are present and combines their drivers into one. Each
 * channel is asked under a time limit, and silence, an error or an unexpected answer all count as
 * absence, so one broken kit doesn't keep the others from being used.
 */
import { withTimeLimit } from '../../../common/async/time_limit.ts';
import { type HostChannel, hostChannel } from '../../../platform/host_channel.ts';
import { AppleAuthDriver } from './apple_auth_driver.ts';
import { appleChannel, SignInWithApplePort } from './apple_port.ts';
import { JVerificationAuthDriver } from './jverification_auth_driver.ts';
import { JVerificationSdkPort, oneclickChannel } from './jverification_sdk_port.ts';
import type { DriverOptions } from './native_auth_config.ts';
import { SdkNativeAuthDriver } from './sdk_native_auth_driver.ts';
import { WechatAuthDriver } from './wechat_auth_driver.ts';
import { wechatChannel, WechatSdkAuthPort } from './wechat_sdk_auth_port.ts';

/** The drivers of those kits that the native app has; none when it has no kit at all. Asking starts no kit. */
export async function createNativeAuthDriver(options: DriverOptions): Promise<SdkNativeAuthDriver | undefined> {
  // The results keep the order of the array, so names and channels must stay aligned. Asking all
  // at once bounds the wait by a single limit of 1000, not by three in a row.
  const [oneclick, wechat, apple] = await Promise.all([oneclickChannel, wechatChannel, appleChannel].map(answered));
  if (!oneclick && !wechat && !apple) return undefined;
  // An absent kit leaves undefined under its key.
  const drivers = {
    phoneOneclick: oneclick && new JVerificationAuthDriver(options, new JVerificationSdkPort(oneclick)),
    wechat: wechat && new WechatAuthDriver(options, new WechatSdkAuthPort(wechat)),
    apple: apple && new AppleAuthDriver(options, new SignInWithApplePort(apple)),
  };
  return new SdkNativeAuthDriver(drivers, options.consentAllowed);
}

async function answered(name: string): Promise<HostChannel | undefined> {
  const channel = hostChannel(name);
  // The app's start waits for this.
  const present = await withTimeLimit(channel.invoke('isPresent'), 1000).catch(() => false);
  return present === true ? channel : undefined;
}
