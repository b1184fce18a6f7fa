import { onTestFinished, vi } from 'vitest';
import type { JsonObject } from '../../../common/json_values.ts';
import type { NativeHost } from '../../../platform/host_channel.ts';
import { createNativeAuthDriver } from '../native/create_native_auth_driver.ts';
import type { SdkNativeAuthDriver } from '../native/sdk_native_auth_driver.ts';

const config = {
  oneclickAppKey: 'a'.repeat(24),
  oneclickChannel: 'production',
  wechatAppId: `wx${'0'.repeat(16)}`,
  wechatUniversalLink: 'https://vuna.test/app/',
};

export const never = () => new Promise<never>(() => {});

type Answer = (args: JsonObject) => unknown;

/** A native app around the page whose three kits work, and whose pages wait for the reader. Calls are named "wechat.register". */
export class FakeKits implements NativeHost {
  onCall: NativeHost['onCall'];
  consent = true;
  readonly calls: string[] = [];
  /** Those of the latest call of each name. */
  readonly args: Record<string, JsonObject | undefined> = {};
  readonly answers: Record<string, Answer> = {
    'oneclick.setCollectionAllowed': ({ allowed }) => ({ result: allowed }),
    'oneclick.setup': () => ({ code: 8000 }),
    'oneclick.preLogin': () => ({ code: 7000 }),
    'oneclick.authorize': never,
    'apple.authorize': never,
  };

  constructor() {
    vi.stubGlobal('window', { vunaHost: this });
    onTestFinished(() => void vi.stubGlobal('window', {}));
  }

  async driver(platform = 'android'): Promise<SdkNativeAuthDriver> {
    return (await createNativeAuthDriver({ config, platform, consentAllowed: () => this.consent }))!;
  }

  async invoke(channel: string, method: string, args: unknown = {}): Promise<unknown> {
    if (method === 'isPresent') return true;
    const name = `${/\/(\w+)_auth/.exec(channel)![1]}.${method}`;
    this.calls.push(name);
    this.args[name] = args as JsonObject;
    const answer = this.answers[name];
    return answer ? answer(args as JsonObject) : name.startsWith('oneclick') ? { result: true } : true;
  }

  /** What a kit tells by itself. */
  async tell(kit: string, method: string, args?: object): Promise<void> {
    await this.onCall?.(`vuna/${kit}_auth`, method, args);
  }

  /** A tap on one of the app's views on the carrier's latest page. */
  tap(view: string): Promise<void> {
    return this.tell('oneclick', 'viewClicked', { id: `vuna-${view}-${this.args['oneclick.authorize']?.['page']}` });
  }

  count(name: string): number {
    return this.calls.filter((call) => call === name).length;
  }
}
