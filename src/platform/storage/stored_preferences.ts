import { recordOf } from '../../common/record_of.ts';
import type { PreferenceValue, Preferences } from './preferences.ts';

export type PreferenceChanges = Readonly<Record<string, PreferenceValue | undefined>>;

/**
 * Preferences read from memory and stored through one function, which gets the changes of one call
 * at a time, in the order of the calls, and stores all of them or none.
 */
export class StoredPreferences implements Preferences {
  private readonly _values: Map<string, PreferenceValue>;
  /** The keys of each write that was refused, unless a later one has covered them. */
  private readonly _refused = new Set<readonly string[]>();

  constructor(
    values: Iterable<readonly [string, PreferenceValue]>,
    private readonly _store: (changes: PreferenceChanges) => Promise<void>,
  ) {
    this._values = new Map(values);
  }

  get(key: string): PreferenceValue | undefined {
    return this._values.get(key);
  }

  getString(key: string): string | undefined {
    const value = this._values.get(key);
    return typeof value === 'string' ? value : undefined;
  }

  getNumber(key: string): number | undefined {
    const value = this._values.get(key);
    return typeof value === 'number' ? value : undefined;
  }

  getBool(key: string): boolean | undefined {
    const value = this._values.get(key);
    return typeof value === 'boolean' ? value : undefined;
  }

  keys(): readonly string[] {
    return [...this._values.keys()].sort();
  }

  set(key: string, value: PreferenceValue): Promise<void> {
    return this.setAll({ [key]: value });
  }

  remove(key: string): Promise<void> {
    return this.setAll({ [key]: undefined });
  }

  async setAll(changes: PreferenceChanges): Promise<void> {
    // A refused write keeps its value for this run: the reader's choice holds as long as the app is open.
    for (const [key, value] of Object.entries(changes)) {
      if (value === undefined) this._values.delete(key);
      else this._values.set(key, value);
    }
    for (const keys of this._refused) if (keys.every((key) => key in changes)) this._refused.delete(keys);
    try {
      await this._store(changes);
    } catch (error) {
      this._refused.add(Object.keys(changes));
      throw error;
    }
    this.storeRefused();
  }

  /** Tries again where there may be room. Each write by itself: one that is still too large holds up no other. */
  storeRefused(): void {
    for (const keys of [...this._refused]) this.setAll(recordOf(keys, (key) => this._values.get(key))).catch(() => {});
  }
}
