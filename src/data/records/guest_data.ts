import { asObject, decodeJson } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import { olderReadingDays, readingDaysByBook } from '../reading/reading_time.ts';
import { storePreferences } from './record_owner.ts';

const areas = ['rounds', 'lookups', 'words'] as const;

const keptKey = (owner: string, area: (typeof areas)[number]) => `vuna.reading.kept.v1.${owner}.${area}`;

/**
 * Notes whether an owner has records in an area where that can be read without waiting; the records can't. Call it
 * before the first of them is stored: none may be there without the mark.
 */
export async function markKept(
  preferences: Preferences,
  owner: string,
  area: (typeof areas)[number],
  refusal: string,
  has = true,
): Promise<void> {
  const key = keptKey(owner, area);
  if ((preferences.getBool(key) ?? false) === has) return;
  await storePreferences(preferences, { [key]: has || undefined }, refusal);
}

/**
 * Tells at once whether an owner has anything to lose: words, rounds, lookups or reading time.
 * It stands apart from the `ReadingLearningStore` because the app's start needs nothing else of that.
 */
class GuestData {
  private readonly _ownersWithVocab = new Set<string>();
  private _preferences: Preferences | undefined;

  cachePrefs(preferences: Preferences): void {
    this._preferences = preferences;
  }

  markOwnerHasVocab(owner: string | undefined, has: boolean): void {
    if (!owner) return;
    if (has) this._ownersWithVocab.add(owner);
    else this._ownersWithVocab.delete(owner);
  }

  has(owner: string | undefined): boolean {
    const preferences = this._preferences;
    if (!owner) return false;
    if (this._ownersWithVocab.has(owner)) return true;
    if (!preferences) return false;
    const isKept = areas.some((area) => preferences.getBool(keptKey(owner, area)));
    return isKept || hasOlderLists(preferences, owner) || hasReadingTime(preferences, owner);
  }
}

export const guestData = new GuestData();

/** The lists that the records have not taken over yet, and one that nothing takes over. */
function hasOlderLists(preferences: Preferences, owner: string): boolean {
  const decode = (key: string) => decodeJson(preferences.getString(`${key}.${owner}`));
  const lookups = asObject(asObject(decode('vuna.word-activity.v1'))?.['words']) ?? {};
  const lists = [
    decode('vuna.reader.vocab.v1'),
    decode('vuna.reading.learning.v1'),
    Object.keys(lookups),
    preferences.get(`vocab.pending_queue.${owner}`),
  ];
  return lists.some((list) => Array.isArray(list) && list.length > 0);
}

function hasReadingTime(preferences: Preferences, owner: string): boolean {
  try {
    const books = [...readingDaysByBook(preferences, owner), ...olderReadingDays(preferences, owner)];
    return books.some(([, days]) => [...days.values()].some((seconds) => seconds > 0));
  } catch {
    return false;
  }
}
