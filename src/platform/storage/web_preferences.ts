import { debugLog, describeError } from '../../common/debug_log.ts';
import type { PreferenceValue, Preferences } from './preferences.ts';
import { StoredPreferences } from './stored_preferences.ts';
import type { StoredPreference, WebDatabase } from './web_database.ts';

/**
 * A value that changes gets a row of its own, but a browser takes long to read thousands of rows. When there are many,
 * the small values move into this one together; rows written later count more than what it holds.
 */
const restingRow = '';
const mostRows = 100;
const longestResting = 2000;

export async function openWebPreferences(database: WebDatabase, beforeChange: () => void): Promise<Preferences> {
  const [keys, rows] = await database.read('preferences', (store) => Promise.all([store.getAllKeys(), store.getAll()]));
  const values = new Map<string, PreferenceValue>();
  // The resting values come first in the order of the keys.
  for (const [index, row] of rows.entries()) {
    if (isResting(row)) for (const [key, value] of row) values.set(key, value);
    else if (row === null) values.delete(keys[index]!);
    else values.set(keys[index]!, row);
  }
  if (keys.length > mostRows) void putToRest(database, keys, values, beforeChange);
  const preferences = new StoredPreferences(values, async (changes) => {
    beforeChange();
    // A removed value may still be among the resting ones.
    const changed = Object.entries(changes).map(([key, value]) => [key, value === undefined ? null : value]);
    await database.storeTogether('preferences', Object.fromEntries(changed));
  });
  // A note or a book that is stored ends the warning as well.
  database.refused.addListener(() => {
    if (!database.refused.value) preferences.storeRefused();
  });
  return preferences;
}

function isResting(row: StoredPreference): row is ReadonlyMap<string, PreferenceValue> {
  return row instanceof Map;
}

/** Begins before any other change, so that it can't undo one. */
async function putToRest(
  database: WebDatabase,
  keys: readonly string[],
  values: ReadonlyMap<string, PreferenceValue>,
  beforeChange: () => void,
): Promise<void> {
  const resting = new Map(
    [...values].filter(([, value]) => typeof value !== 'string' || value.length <= longestResting),
  );
  const done = keys.filter((key) => resting.has(key) || !values.has(key)).map((key) => [key, undefined]);
  try {
    beforeChange();
    await database.storeTogether('preferences', { ...Object.fromEntries(done), [restingRow]: resting });
  } catch (error) {
    debugLog(`The preferences keep their rows: ${describeError(error)}`);
  }
}
