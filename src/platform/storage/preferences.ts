/** A stored value is a JSON text, a number, a flag or a list of texts; a key may also be absent. */
export type PreferenceValue = string | number | boolean | readonly string[];

/**
 * The device's small records, read into memory at start, so that reading never waits.
 * A write resolves once it is stored and rejects when it was refused; the value read meanwhile is the new one, and what
 * was refused is tried again after the next write that works.
 * Writes of one key are stored in the order of the calls.
 */
export interface Preferences {
  get(key: string): PreferenceValue | undefined;
  getString(key: string): string | undefined;
  getNumber(key: string): number | undefined;
  getBool(key: string): boolean | undefined;
  keys(): readonly string[];
  set(key: string, value: PreferenceValue): Promise<void>;
  remove(key: string): Promise<void>;
  /** Stores all changes together or none of them; undefined removes the key. */
  setAll(changes: Readonly<Record<string, PreferenceValue | undefined>>): Promise<void>;
}
