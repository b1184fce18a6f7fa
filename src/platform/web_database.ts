import type { DBSchema, IDBPDatabase } from 'idb';
import { openDB } from 'idb';
import type { PreferenceValue } from './preferences.ts';

/** A value, the mark of a removed one, or many that have rested for long. */
export type StoredPreference = PreferenceValue | null | ReadonlyMap<string, PreferenceValue>;

interface Schema extends DBSchema {
  preferences: { key: string; value: StoredPreference };
  records: { key: string; value: string };
  secrets: { key: string; value: { iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer } };
  keys: { key: string; value: CryptoKey };
}

export type WebDatabase = IDBPDatabase<Schema>;

const stores = ['preferences', 'records', 'secrets', 'keys'] as const;

/** A window that may change nothing gets the stores as they are: new ones would be taken from the window that has them. */
export function openWebDatabase(mayChange: boolean): Promise<WebDatabase> {
  return openDB<Schema>('vuna', mayChange ? 2 : undefined, {
    upgrade(database) {
      for (const name of stores) if (!database.objectStoreNames.contains(name)) database.createObjectStore(name);
    },
    // A newer version of the app changes the stores; this window has lost its data to it.
    blocking: (_current, _blocked, event) => (event.target as IDBDatabase).close(),
  });
}

/** Stores all changes in one transaction, or none of them; undefined removes the key. */
export async function storeTogether<Name extends 'preferences' | 'records'>(
  database: WebDatabase,
  name: Name,
  changes: Readonly<Record<string, Schema[Name]['value'] | undefined>>,
): Promise<void> {
  // Transactions over one store run in the order in which they are opened. Notes live here, so wait for the disk.
  const transaction = database.transaction(name, 'readwrite', { durability: 'strict' });
  try {
    const writes = Object.entries(changes).map(([key, value]) =>
      value === undefined ? transaction.store.delete(key) : transaction.store.put(value, key),
    );
    await Promise.all([...writes, transaction.done]);
  } catch (error) {
    abort(transaction);
    throw error;
  }
}

/** A value that can't be stored is refused before the transaction knows of it; the others must not stay. */
function abort(transaction: { abort(): void; done: Promise<void> }): void {
  transaction.done.catch(() => {});
  try {
    transaction.abort();
  } catch {
    // It has ended already.
  }
}
