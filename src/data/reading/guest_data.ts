import { debugLog, describeError } from '../../common/debug_log.ts';
import type { Preferences } from '../../platform/preferences.ts';
import { olderReadingDays, readingDaysByBook } from './reading_time.ts';

const areas = ['rounds', 'lookups', 'words'] as const;

const keptKey = (owner: string, area: (typeof areas)[number]) => `vuna.reading.kept.v1.${owner}.${area}`;

/** Notes whether an owner has records in an area where that can be read without waiting; the records can't. */
export async function markKept(
  preferences: Preferences,
  owner: string,
  area: (typeof areas)[number],
  has = true,
): Promise<void> {
  const key = keptKey(owner, area);
  if ((preferences.getBool(key) ?? false) === has) return;
  const stored = has ? preferences.set(key, true) : preferences.remove(key);
  await stored.catch((error: unknown) => debugLog(`"${key}" was not stored: ${describeError(error)}`));
}

/**
 * Tells at once whether an owner has anything to lose: words, rounds, lookups or reading time.
 * Screens ask it through the `ReadingLearningStore`; the app's start needs nothing more than this of it.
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
    if (areas.some((area) => preferences.getBool(keptKey(owner, area)))) return true;
    const waiting = preferences.get(`vocab.pending_queue.${owner}`);
    return (Array.isArray(waiting) && waiting.length > 0) || hasReadingTime(preferences, owner);
  }
}

export const guestData = new GuestData();

function hasReadingTime(preferences: Preferences, owner: string): boolean {
  try {
    const books = [...readingDaysByBook(preferences, owner), ...olderReadingDays(preferences, owner)];
    return books.some(([, days]) => [...days.values()].some((seconds) => seconds > 0));
  } catch {
    return false;
  }
}
