import { debugLog, describeError } from '../../common/debug_log.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject, decodeJson } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';

interface HomeKey {
  readonly owner: string;
  readonly lang: string;
  readonly level: number | undefined;
  /** How many recommendations the page has room for. */
  readonly size: number;
}

/** The discover home as last fetched, so that the page has something to show at once. */
export class HomeCache {
  constructor(private readonly _preferences: Preferences) {}

  /** Never rejects: full storage must not hide a home that has arrived. */
  async store(key: HomeKey, home: JsonObject): Promise<void> {
    try {
      await this._preferences.set(preferenceKey(key), JSON.stringify(home));
    } catch (error) {
      debugLog(`The home was not kept: ${describeError(error)}`);
    }
  }

  /** The copy for this size; without one, that of another size will do. */
  read(key: HomeKey): JsonObject | undefined {
    const sizes = [key.size, 6, ...Array.from({ length: 24 }, (_, index) => index + 1)];
    const texts = sizes.map((size) => this._preferences.getString(preferenceKey({ ...key, size })));
    return asObject(decodeJson(texts.find((text) => text)));
  }
}

function preferenceKey({ owner, lang, level = 2, size }: HomeKey): string {
  const recommended = size === 6 ? '' : `.recommend.${size}`;
  return `vuna.home.owner.v1.${owner}.${encodeURIComponent(lang || 'en')}.${level}${recommended}`;
}
