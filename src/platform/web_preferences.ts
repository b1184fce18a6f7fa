import type { Preferences } from './preferences.ts';
import { StoredPreferences } from './stored_preferences.ts';
import { storeTogether, type WebDatabase } from './web_database.ts';

export async function openWebPreferences(database: WebDatabase, beforeChange: () => void): Promise<Preferences> {
  const { store } = database.transaction('preferences');
  const [keys, values] = await Promise.all([store.getAllKeys(), store.getAll()]);
  return new StoredPreferences(
    keys.map((key, index) => [key, values[index]!]),
    async (changes) => {
      beforeChange();
      await storeTogether(database, 'preferences', changes);
    },
  );
}
