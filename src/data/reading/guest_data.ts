import { debugLog, describeError } from '../../common/debug_log.ts';
import type { Preferences } from '../../platform/preferences.ts';
import { olderReadingDays, readingDaysByBook } from './reading_time.ts';

const keptKey = (owner: string) => `vuna.reading.kept.v1.${owner}`;

/** Notes that an owner has records worth keeping, where it can be read without waiting; the records themselves can't. */
export async function markKept(preferences: Preferences, owner: string): Promise<void> {
  if (preferences.getBool(keptKey(owner))) return;
  await preferences.set(keptKey(owner), true).catch((error: unknown) => debugLog(describeError(error)));
}

/** Tells at once whether an owner has anything to lose: words, rounds, lookups or reading time. */
export class GuestData {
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
    const words = preferences.get(`vocab.pending_queue.${owner}`);
    return preferences.getBool(keptKey(owner)) || (Array.isArray(words) && words.length > 0) || hasReadingTime(preferences, owner);
  }
}

function hasReadingTime(preferences: Preferences, owner: string): boolean {
  try {
    const books = [...readingDaysByBook(preferences, owner), ...olderReadingDays(preferences, owner)];
    return books.some(([, days]) => [...days.values()].some((seconds) => seconds > 0));
  } catch {
    return false;
  }
}
