import type { Preferences } from '../../platform/preferences.ts';
import { insist } from './insist.ts';

/** The records of one owner are stored under "vuna.<area>.v<number>.<owner>", reading time without the number. */
const ownedKey = /^vuna\.(?:[a-z_.-]+\.v\d+|reading_time)\./;

/** Deletes what the device keeps of accounts that no longer exist. */
export class AccountData {
  private readonly _writers = new Set<() => Promise<unknown>>();

  constructor(
    private readonly _preferences: Preferences,
    private readonly _over: () => boolean,
  ) {}

  /** Registers the end of a store's write queue, so that no write begun earlier brings deleted data back. */
  awaitWriter(idle: () => Promise<unknown>): void {
    this._writers.add(idle);
  }

  async deleteOwners(owners: readonly string[]): Promise<void> {
    await Promise.allSettled([...this._writers].map((idle) => idle()));
    const keys = this._preferences.keys().filter((key) => {
      const rest = key.replace(ownedKey, '');
      return rest !== key && owners.some((owner) => rest === owner || rest.startsWith(`${owner}.`));
    });
    const removals = Object.fromEntries(keys.map((key) => [key, undefined]));
    if (keys.length > 0) void insist(() => this._preferences.setAll(removals), this._over);
  }
}
