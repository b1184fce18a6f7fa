import { debugLog, describeError } from '../../common/debug_log.ts';
import { StateError } from '../../common/errors.ts';
import { decodeJson, requireObject } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import type { PublicCall, PublicClient } from '../public/public_client.ts';
import type { ResourceSnapshot } from './resource_snapshot.ts';

const snapshotKey = 'resource_sources.snapshot.v1';
const showRegionalKey = 'resource_sources.show_regional.v1';
const lastSourceKey = 'vuna.resource_sources.last_source.v1';
const listCall: PublicCall = { path: '/resource-sources', subject: '资源站', timeout: 15_000, maxBytes: 2 ** 20 };

export interface ResourceList {
  readonly snapshot?: ResourceSnapshot;
  readonly notice?: 'storedListInvalid' | 'listNotStored';
}

export interface ResourceCache extends ResourceList {
  readonly showRegional: boolean;
  readonly lastSourceId: string | undefined;
}

/** The first screen needs this class, but not the checks. */
async function readSnapshot(json: unknown): Promise<ResourceSnapshot> {
  return (await import('./resource_snapshot.ts')).ResourceSnapshot.fromJson(requireObject(json));
}

/** Fetches and keeps the list of book sites, and remembers what the reader chose there. */
export class HttpResourceSourceRepository {
  private _disposed = false;

  constructor(
    private readonly _client: PublicClient,
    private readonly _preferences: Preferences,
  ) {}

  async refresh(): Promise<ResourceList> {
    this._check('在线功能尚未启用');
    const json = await this._client.get(listCall).finally(() => this._check());
    const snapshot = await readSnapshot(json);
    this._check();
    try {
      await this._preferences.set(snapshotKey, JSON.stringify(json));
      return { snapshot };
    } catch (error) {
      debugLog(`The book sites were not stored: ${describeError(error)}`);
      return { snapshot, notice: 'listNotStored' };
    }
  }

  async loadCached(): Promise<ResourceCache> {
    const choices = {
      showRegional: this._preferences.getBool(showRegionalKey) ?? false,
      lastSourceId: this._preferences.getString(lastSourceKey),
    };
    const text = this._preferences.getString(snapshotKey);
    if (text === undefined) return choices;
    try {
      return { ...choices, snapshot: await readSnapshot(decodeJson(text)) };
    } catch (error) {
      debugLog(`The stored book sites can't be read: ${describeError(error)}`);
      return { ...choices, notice: 'storedListInvalid' };
    }
  }

  saveShowRegional(show: boolean): Promise<void> {
    return this._preferences.set(showRegionalKey, show);
  }

  async saveLastSource(id: string): Promise<void> {
    this._check();
    await this._preferences.set(lastSourceKey, id);
  }

  dispose(): void {
    this._disposed = true;
    this._client.close();
  }

  private _check(message = '在线功能已关闭'): void {
    if (this._disposed) throw new StateError(message);
  }
}
