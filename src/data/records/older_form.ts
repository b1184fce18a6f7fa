import type { RecordChanges } from '../../platform/storage/records.ts';
import type { RecordStorage } from './record_owner.ts';
import { storePreferences, storeRecords } from './record_owner.ts';

/**
 * All lists stood among the preferences at first, each as one text; those that grow are records now, some in parts.
 * Call this in a list's queue before its records are used: `divide` gives what to store for the older text, beside what
 * is there already. It may see the same text again: the app can end before the preference is gone.
 */
export async function takeOver(
  { preferences, records }: RecordStorage,
  key: string,
  refusal: string,
  divide: (text: string) => Promise<RecordChanges>,
): Promise<void> {
  const text = preferences.getString(key);
  if (text === undefined) return;
  if (text !== '') await storeRecords(records, await divide(text), refusal);
  // Nothing may go on before: the next start would find the text again and bring back what was deleted meanwhile.
  await storePreferences(preferences, { [key]: undefined }, refusal);
}

/** Reads a record whose text has kept its form and its key. */
export async function readRecord(storage: RecordStorage, key: string, refusal: string): Promise<string | undefined> {
  const { records } = storage;
  await takeOver(storage, key, refusal, async (text) => ({ [key]: (await records.get(key)) ?? text }));
  return records.get(key);
}

/** Reads many such records, whose keys all begin with `prefix`, as one range. It takes nothing over, and so needs none of their queues. */
export async function peekRecords(
  { preferences, records }: RecordStorage,
  prefix: string,
  keys: readonly string[],
): Promise<readonly (string | undefined)[]> {
  // Before the records are read: a list that is taken over meanwhile is then in one of the two.
  const older = keys.map((key) => preferences.getString(key) || undefined);
  const texts = new Map<string, string>();
  for await (const [key, text] of records.find(prefix)) texts.set(key, text);
  return keys.map((key, index) => texts.get(key) ?? older[index]);
}

/** A list that goes on with what only its older form has. */
export function withOlder<T>(list: readonly T[], older: readonly T[], identityOf: (item: T) => string): readonly T[] {
  const known = new Set(list.map(identityOf));
  return [...list, ...older.filter((item) => !known.has(identityOf(item)))];
}
