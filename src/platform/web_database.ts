import type { DBSchema, IDBPDatabase } from 'idb';
import { openDB } from 'idb';
import type { PreferenceValue } from './preferences.ts';

interface Schema extends DBSchema {
  preferences: { key: string; value: PreferenceValue };
  secrets: { key: string; value: { iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer } };
  keys: { key: string; value: CryptoKey };
}

export type WebDatabase = IDBPDatabase<Schema>;

export function openWebDatabase(): Promise<WebDatabase> {
  return openDB<Schema>('vuna', 1, {
    upgrade(database) {
      database.createObjectStore('preferences');
      database.createObjectStore('secrets');
      database.createObjectStore('keys');
    },
    // A newer version of the app wants to change the stores; this window has lost its data to it anyway.
    blocking: (_current, _blocked, event) => (event.target as IDBDatabase).close(),
  });
}
