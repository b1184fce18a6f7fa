import type { DeviceStorage } from '../../platform/storage/device_storage.ts';
import { removalOf } from '../../platform/storage/records.ts';
import { SessionChangedException } from '../api/api_exception.ts';
import { insist } from './insist.ts';

/** The records of one owner are stored under "vuna.<area>.v<number>.<owner>"; two older areas have no number. */
const ownedKey = /^(?:vuna\.(?:[a-z_.-]+\.v\d+|reading_time)|vocab\.pending_queue)\./;

/** Deletes what the device keeps of accounts that no longer exist. */
export class AccountData {
  private readonly _writers = new Set<() => Promise<unknown>>();
  private readonly _deleted = new Set<string>();

  constructor(
    private readonly _storage: Pick<DeviceStorage, 'preferences' | 'records'>,
    private readonly _over: () => boolean,
  ) {}

  /** Registers the end of a store's write queue, so that no write begun earlier brings deleted data back. */
  awaitWriter(idle: () => Promise<unknown>): void {
    this._writers.add(idle);
  }

  /** Throws once the owner's data is being deleted: a write that begins now would outlive it. */
  checkNotDeleted(owner: string): void {
    if (this._deleted.has(owner)) throw new SessionChangedException();
  }

  async deleteOwners(owners: readonly string[]): Promise<void> {
    for (const owner of owners) this._deleted.add(owner);
    await Promise.allSettled([...this._writers].map((idle) => idle()));
    const isTheirs = (key: string) => {
      const rest = key.replace(ownedKey, '');
      return rest !== key && owners.some((owner) => rest === owner || rest.startsWith(`${owner}.`));
    };
    const { preferences, records } = this._storage;
    const keys = preferences.keys().filter(isTheirs);
    const remove = async () => {
      if (keys.length > 0) await preferences.setAll(removalOf(keys));
      const recordKeys = (await records.keys()).filter(isTheirs);
      if (recordKeys.length > 0) await records.setAll(removalOf(recordKeys));
    };
    await remove().catch(() => void insist(remove, this._over));
  }
}
