import { asObject, asWholeNumber, decodeJson } from '../../common/json_values.ts';
import { sum } from '../../common/sum.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';

/** Whole seconds by local day. */
export type SecondsByDay = ReadonlyMap<string, number>;

/** Where the seconds read in each book are kept, by the book's key: a number for all time, and a JSON map of days. */
export function totalPrefix(owner: string): string {
  return `vuna.reading_time.${owner}.total.`;
}

export function dailyPrefix(owner: string): string {
  return `vuna.reading_time.${owner}.daily.`;
}

/** What can't be read counts as nothing. */
export function decodeDaily(text: string | undefined): SecondsByDay {
  return readDays(decodeJson(text));
}

/** Each book in which the owner has read on this device, with its days. */
export function readingDaysByBook(
  preferences: Preferences,
  owner: string,
): readonly (readonly [string, SecondsByDay])[] {
  return readBooks(preferences, dailyPrefix(owner), (key) => decodeDaily(preferences.getString(key)));
}

/** The same books, each with its seconds of all time. */
export function readingTotalsByBook(preferences: Preferences, owner: string): readonly (readonly [string, number])[] {
  return readBooks(preferences, totalPrefix(owner), (key) => preferences.getNumber(key) ?? 0);
}

/** The same books, each with its seconds in a month such as "2026-03". */
export function readingMonthByBook(
  preferences: Preferences,
  owner: string,
  month: string,
): readonly (readonly [string, number])[] {
  return readBooks(preferences, dailyPrefix(owner), (key) => {
    const text = preferences.getString(key);
    // Of a thousand books, a few were read in that month: the others needn't be decoded.
    const days = text?.includes(month) ? [...decodeDaily(text)] : [];
    return sum(days.filter(([day]) => day.startsWith(month)).map(([, seconds]) => seconds));
  });
}

/** The days from an older form, which held all books in one text and is only read. */
export function olderReadingDays(
  preferences: Preferences,
  owner: string,
): readonly (readonly [string, SecondsByDay])[] {
  const text = preferences.getString(`vuna.reading.time.local.v1.${owner}`);
  const books = text === undefined ? undefined : asObject(JSON.parse(text));
  return Object.entries(books ?? {}).map(([book, days]) => [book, readDays(days)]);
}

function readBooks<T>(
  preferences: Preferences,
  prefix: string,
  read: (key: string) => T,
): readonly (readonly [string, T])[] {
  const keys = preferences.keys().filter((key) => key.startsWith(prefix));
  return keys.map((key) => [key.slice(prefix.length), read(key)]);
}

function readDays(value: unknown): SecondsByDay {
  const days = new Map<string, number>();
  for (const [day, seconds] of Object.entries(asObject(value) ?? {})) {
    if (typeof seconds === 'number') days.set(day, asWholeNumber(seconds));
  }
  return days;
}

/** The seconds that one device has read in a book on one day. */
export interface ReadingTimeDay {
  readonly bookKey: string;
  readonly deviceId: string;
  readonly day: string;
  readonly seconds: number;
}

/** Adds the devices up, each with the largest value known of it: the same time may have come two ways. */
export function sumReadingTime(times: Iterable<ReadingTimeDay>): ReadonlyMap<string, SecondsByDay> {
  const books = new Map<string, Map<string, Map<string, number>>>();
  for (const { bookKey, deviceId, day, seconds } of times) {
    if (bookKey === '' || day === '' || seconds < 0) continue;
    const days = getOrAdd(books, bookKey, () => new Map<string, Map<string, number>>());
    const devices = getOrAdd(days, day, () => new Map<string, number>());
    devices.set(deviceId, Math.max(devices.get(deviceId) ?? 0, seconds));
  }
  const total = (days: ReadonlyMap<string, ReadonlyMap<string, number>>) =>
    new Map(Array.from(days, ([day, devices]) => [day, sum(devices.values())]));
  return new Map(Array.from(books, ([book, days]) => [book, total(days)]));
}

function getOrAdd<K, V>(map: Map<K, V>, key: K, make: () => V): V {
  const found = map.get(key) ?? make();
  map.set(key, found);
  return found;
}
