import type { Preferences } from './preferences.ts';
import { StoredPreferences } from './stored_preferences.ts';
import type { WebDatabase } from './web_database.ts';

export async function openWebPreferences(database: WebDatabase, beforeChange: () => void): Promise<Preferences> {
  const { store } = database.transaction('preferences');
  const [keys, values] = await Promise.all([store.getAllKeys(), store.getAll()]);
  return new StoredPreferences(
    keys.map((key, index) => [key, values[index]!]),
    async (changes) => {
      beforeChange();
      // Transactions over one store run in the order in which they are opened. Notes live here too, so wait for the disk.
      const transaction = database.transaction('preferences', 'readwrite', { durability: 'strict' });
      try {
        const writes = Object.entries(changes).map(([key, value]) =>
          value === undefined ? transaction.store.delete(key) : transaction.store.put(value, key),
        );
        await Promise.all([...writes, transaction.done]);
      } catch (error) {
        abort(transaction);
        throw error;
      }
    },
  );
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
