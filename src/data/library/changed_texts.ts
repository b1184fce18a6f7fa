import type { Preferences } from '../../platform/storage/preferences.ts';

/** A value that is stored under a key of its own: immutable, so that the same object means the same text. */
export interface StoredPart {
  readonly value: object;
  readonly toJson: () => unknown;
}

/** Tells which of many keys a write has to touch, so that one new position costs one book and not the library. */
export class ChangedTexts {
  private _values = new Map<string, object | undefined>();
  /** Keys whose last write was refused or is under way, each with the changes that it was a part of. */
  private readonly _unconfirmed = new Map<string, object>();

  constructor(private readonly _preferences: Preferences) {}

  /** Turns to another set of parts; those of these stored keys that it lacks are removed with the next write. */
  startWith(keys: readonly string[]): void {
    this._values = new Map(keys.map((key) => [key, undefined]));
  }

  /** What differs from the device, with undefined for a key to remove. Call `confirm` once it is stored. */
  of(parts: ReadonlyMap<string, StoredPart>): Readonly<Record<string, string | undefined>> {
    const changes: Record<string, string | undefined> = {};
    for (const key of this._values.keys()) if (!parts.has(key)) changes[key] = undefined;
    for (const [key, { value, toJson }] of parts) {
      if (value === this._values.get(key) && !this._unconfirmed.has(key)) continue;
      const text = JSON.stringify(toJson());
      if (text !== this._preferences.getString(key) || this._unconfirmed.has(key)) changes[key] = text;
    }
    for (const key of this._unconfirmed.keys()) if (!(key in changes)) changes[key] = this._preferences.getString(key);
    for (const key of Object.keys(changes)) this._unconfirmed.set(key, changes);
    this._values = new Map(Array.from(parts, ([key, { value }]) => [key, value]));
    return changes;
  }

  confirm(changes: object): void {
    for (const key of Object.keys(changes)) if (this._unconfirmed.get(key) === changes) this._unconfirmed.delete(key);
  }
}
