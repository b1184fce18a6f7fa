/*
 * Checks the counts of looked-up words with the clock set by hand, first to the last evening of a
 * year and then to the midnight after it. The counts are read by a new store on a restarted
 * device, so they must come from storage.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ServiceConnection } from '../testing/service_connection.ts';
import { WordTranslationActivityStore } from './word_translation_activity.ts';

// Only `Date` is faked, so timers run as usual. The parts are local time, and month 11 is
// December.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 31, 20) }));
afterEach(() => void vi.useRealTimers());

const lookup = (surface: string, sourceLang: string) => ({ surface, sourceLang });

test('lookups count by word, by language and by local day', async () => {
  const { session, device } = new ServiceConnection();
  const store = new WordTranslationActivityStore(session, device);
  expect((await store.load()).hasRecords).toBe(false);
  // Recorded all at once, to show that none is lost. Case, outer blanks and the region in `en-GB`
  // don't matter, so `bank` counts 2 in English and 1 in German; the blank text isn't counted,
  // which makes 3 for the day.
  await Promise.all([
    store.record(lookup('Bank', 'en')),
    store.record(lookup(' bank ', 'en-GB')),
    store.record(lookup('Bank', 'de')),
    store.record(lookup(' ', 'en')),
  ]);
  vi.setSystemTime(new Date(2027, 0, 1));
  await store.record(lookup('2', 'Klingon'));

  const activity = await new WordTranslationActivityStore(session, device.restart()).load();
  const counts = [
    activity.count(lookup('BANK', 'en')),
    activity.count(lookup('bank', 'de')),
    activity.count(lookup('bank', 'fr')),
  ];
  expect(counts).toEqual([2, 1, 0]);
  const [old, today] = [new Date(2026, 11, 31), new Date()];
  expect([activity.countOnDay(old), activity.countOnDay(old, 'eng'), activity.countOnDay(today, 'Klingon')]).toEqual([
    3, 2, 1,
  ]);
  expect([...activity.languages]).toEqual(['en', 'de', 'Klingon']);
  expect(activity.lastTranslatedAt(lookup('bank', 'en'))).toEqual(new Date(2026, 11, 31, 20));
  expect(activity.lastTranslatedAt(lookup('shore', 'en'))).toBeUndefined();
});

test('damaged counts are told and not overwritten', async () => {
  const { session, device } = new ServiceConnection();
  const store = new WordTranslationActivityStore(session, device);
  // The key ends with the beginning of `bank`, so recording that word has to read this very
  // record.
  const key = `vuna.word-activity.v1.${session.localScope.userId}.words.["en","ban`;
  await device.records.setAll({ [key]: '{"words":{"a":0,"b":-1,"c":"2","d":3}}' });
  // Loading leaves out 0, -1 and the text `2`, and keeps the one count that is a positive number.
  expect([...(await store.load()).words]).toEqual([['d', 3]]);
  await device.records.setAll({ [key]: '{"words":[]}' });
  await expect(store.record(lookup('bank', 'en'))).rejects.toThrow('查词计数格式无效');
  expect(await device.records.get(key)).toBe('{"words":[]}');
});
