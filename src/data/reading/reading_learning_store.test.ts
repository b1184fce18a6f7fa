/*
 * Drives the reading store through a fake device, with most tests in the local-only edition and
 * the two about deleted or revoked accounts working with the service. Changes go in through the
 * begin, record and finish calls, and are read back as rounds and metric days, in two tests also
 * through the chart built from both. A round has to exist before anything can be recorded, so the
 * tests begin one first. The clock stands still until a test moves it, which decides the day that
 * a change is filed under.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { atEveryStep } from '../../platform/testing/faults.ts';
import { SessionChangedException } from '../api/api_exception.ts';
import { buildReadingActivity } from './reading_activity.ts';
import { ReadingLearningStore } from './reading_learning_store.ts';
import { dailyPrefix } from './reading_time.ts';
import { bookOf, openStore, range } from './testing/reading_in_tests.ts';

beforeEach(() => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  // Only Date is faked, so promises and timers run on as usual. Months count from 0, which makes
  // this 7 March 2026, 20:00 local time.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 7, 20) });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

const book = bookOf('imp_1', { title: 'Emma' });

test('reading adds to the newest round of a book, finished or not, and counts every character once', async () => {
  const { store } = openStore({ localOnly: true });
  const { id } = await store.ensureRound(book);
  await store.recordRead('imp_1', [range(1, 1, 0, 100), range(2, 1, 0, 50)], 2);
  await store.recordRead('imp_1', [range(2, 1, 0, 50), range(2, 2, 0, 70)], -1);
  // Characters 60 to 90 are translated, but only 0 to 70 of this paragraph were read, so 10 count
  // as translated. The empty range 9 to 9 that follows adds no lookup, though it does raise the
  // revision.
  await store.recordTranslation('imp_1', [range(2, 2, 60, 90)], 'word');
  await store.recordTranslation('imp_1', [range(2, 2, 9, 9)], 'word');
  await store.markRoundFinished('imp_1', true);
  await store.recordRead('imp_1', [range(3, 1, 0, 5)], 5);

  const [round, ...others] = await store.listRounds({ bookKey: 'imp_1' });
  expect(others).toEqual([]);
  // Five records raise the revision by one each, and the finish mark adds nothing to it. The
  // seconds are 2 + 0 + 5, since a negative number counts as 0.
  expect(round).toMatchObject({ id, title: 'Emma', revision: 6, activeSeconds: 7, wordLookups: 1, pending: false });
  // 100 + 50 + 70 + 5 characters make 225: the 50 that were sent twice count once.
  expect([round!.readChars, round!.translatedChars, round!.finishedAt]).toEqual([225, 10, new Date()]);
  expect(round).toHaveProperty('readRanges', expect.arrayContaining([range(2, 2, 0, 70)]));
  // Without a book key the rounds come without their text, so their counts must have been stored
  // beside it.
  const [light] = await store.listRounds();
  expect([light!.readChars, light!.translatedChars]).toEqual([225, 10]);

  // Recording never begins a round: for a book without one, both calls succeed and leave nothing.
  await store.recordRead('imp_none', [range(1, 1, 0, 9)], 5);
  await store.markRoundFinished('imp_none', true);
  expect(await store.listRounds({ bookKey: 'imp_none' })).toEqual([]);
});

test('a book keeps its round until it is read again; what is known better about the book is remembered', async () => {
  const { store } = openStore({ localOnly: true });
  const first = await store.ensureRound({ ...book, serverBookId: '7' });
  // The local-only edition drops the service's book id, and without that id a round never waits to
  // be sent.
  expect([first.serverBookId, first.pending]).toEqual([undefined, false]);
  expect(await store.ensureRound(bookOf('imp_1', { title: 'Emma II', level: 3 }))).toEqual(
    first.copyWith({ title: 'Emma II', level: 3 }),
  );
  expect((await store.ensureRound(bookOf('imp_1'))).title).toBe('Emma II');

  // The clock of the device was set back by a day.
  vi.setSystemTime(new Date(2026, 2, 6));
  // The new round starts one millisecond after the first one's start, not at the earlier clock
  // time. Otherwise the old round would remain the newest and take the 5 seconds recorded next.
  const again = await store.startReread(book);
  await store.recordRead('imp_1', [range(1, 1, 0, 9)], 5);
  const rounds = await store.listRounds({ bookKey: 'imp_1' });
  expect(rounds.map(({ id, activeSeconds }) => [id, activeSeconds])).toEqual([
    [again.id, 5],
    [first.id, 0],
  ]);
  // The end is taken from the clock as it stands, so here it lies before the round's own start.
  expect(rounds[1]!.finishedAt).toEqual(new Date(2026, 2, 6));
  expect((await store.ensureRound(book)).id).toBe(again.id);
});

test('each day with a change has the round’s counters as they stood at its end', async () => {
  const { store } = openStore({ localOnly: true });
  await store.ensureRound(book);
  for (const [day, end] of [
    [7, 10],
    [7, 20],
    [9, 35],
  ] as const) {
    vi.setSystemTime(new Date(2026, 2, day, 23, 59));
    await store.recordRead('imp_1', [range(1, 1, 0, end)], 5);
  }
  // The counters are running totals, not gains: the second read on the 7th replaces that day's 10
  // characters with 20. The 8th had no change and so has no entry.
  const days = await store.listMetricDays();
  expect(days.map((day) => [day.day, day.readChars, day.activeSeconds])).toEqual([
    ['2026-03-07', 20, 10],
    ['2026-03-09', 35, 15],
  ]);
});

test('on days that come twice, by a flight west or a clock set back, each has what was read on it', async () => {
  const { store } = openStore({ localOnly: true });
  let read = 0;
  for (const [day, chars] of [
    [8, 100],
    [7, 10],
    [9, 1000],
    [7, 20],
    [8, 200],
    [10, 5],
  ] as const) {
    vi.setSystemTime(new Date(2026, 2, day, 12));
    await store.ensureRound(book);
    // Arguments are evaluated from left to right, so the range starts at the old total and ends at
    // the new one: 0 to 100, then 100 to 110. No text is read twice, and each day's gain is
    // exactly its chars.
    await store.recordRead('imp_1', [range(1, 1, read, (read += chars))], 5);
  }
  const [rounds, days] = [await store.listRounds(), await store.listMetricDays()];
  // The account's other devices don't know of the mark.
  for (const shown of [rounds, rounds.map((round) => round.copyWith({ keepsDays: false }))]) {
    // The four days are 7 to 10 March. The 7th was visited twice and shows 10 + 20 = 30
    // characters, the 8th 100 + 200 = 300, although other days came between the visits.
    const activity = buildReadingActivity(new Map(), shown, days, { days: 4, now: new Date(2026, 2, 10) });
    expect(activity.map(({ readChars, activeSeconds }) => [readChars, activeSeconds])).toEqual([
      [30, 10],
      [300, 10],
      [1000, 5],
      [5, 5],
    ]);
  }
});

// In the last case the reading is filed under 7 March in UTC, while the round's start, 20:00 UTC,
// is already 04:00 on 8 March in Shanghai. The recorded day then lies before the day on which the
// round seems to begin.
test.each([
  ['on the day after it was begun', '2026-03-08T09:00Z', 'UTC'],
  ['after the clock was set back', '2026-03-05T09:00Z', 'UTC'],
  ['before a flight to the east', '2026-03-07T21:00Z', 'Asia/Shanghai'],
])('what a round has first read %s stays in the chart', async (_, readAt, laterZone) => {
  vi.stubEnv('TZ', 'UTC');
  vi.setSystemTime(new Date('2026-03-07T20:00Z'));
  const { store } = openStore({ localOnly: true });
  await store.ensureRound(book);
  vi.setSystemTime(new Date(readAt));
  await store.recordRead('imp_1', [range(1, 1, 0, 9000)], 5);
  vi.stubEnv('TZ', laterZone);
  // Built after the zone has changed, so the chart's last day is 10 March in the later zone.
  const now = new Date(2026, 2, 10);
  const days = buildReadingActivity(new Map(), await store.listRounds(), await store.listMetricDays(), { now });
  // Dropping the empty days leaves a single entry, which shows that the text is neither lost nor
  // counted on two days.
  expect(days.map(({ readChars }) => readChars).filter(Boolean)).toEqual([9000]);
});

test('a damaged record hides no other round or day, and is not written over', async () => {
  const { store, device, session } = openStore({ localOnly: true });
  for (const key of ['imp_1', 'imp_2', 'imp_3']) {
    await store.ensureRound(bookOf(key));
    await store.recordRead(key, [range(1, 1, 0, 9)], 5);
  }
  const key = (area: string, bookKey: string) => `vuna.reading.${area}.v1.${session.localScope.userId}.${bookKey}`;
  // Puts one entry with an unusable start time in front of the good round, so the list still
  // parses as JSON. The records of imp_2 below don't parse at all.
  const withDamaged = (await device.records.get(key('learning', 'imp_1')))!.replace('[', '[{"started_at":7},');
  await device.records.setAll({
    [key('learning', 'imp_1')]: withDamaged,
    [key('learning', 'imp_2')]: '[{',
    [key('metric', 'imp_2')]: '[{',
  });
  for (const list of [await store.listRounds(), await store.listMetricDays()]) {
    expect(list.map(({ bookKey }) => bookKey).sort()).toEqual(['imp_1', 'imp_3']);
  }
  // Listing can pass over the bad entry, but an edit would have to write the whole list back and
  // lose it, so the edit is refused.
  await expect(store.ensureRound(book)).rejects.toThrow('阅读记录时间无效');
  expect(await device.records.get(key('learning', 'imp_1'))).toBe(withDamaged);
});

test.each(['fail', 'stop'] as const)(
  'with a write that should %s, a change is there whole or not at all',
  async (kind) => {
    const recordAll = async (store: ReadingLearningStore, results: boolean[] = []) => {
      const steps = [
        () => store.ensureRound(book),
        () => store.recordRead('imp_1', [range(1, 1, 0, 100), range(2, 1, 0, 10)], 5),
        () => store.recordTranslation('imp_1', [range(1, 1, 0, 30)], 'sentence'),
        () => store.startReread(book),
        () => store.recordRead('imp_1', [range(1, 1, 0, 40)], 5),
      ];
      for (const step of steps) {
        // A failed step doesn't end the sequence: the later ones go on with whatever state it
        // left, and the result only notes whether the step was fulfilled.
        const [result] = await Promise.allSettled([step()]);
        results.push(result.status === 'fulfilled');
      }
      return results;
    };
    const { preferences } = openStore({ localOnly: true }).device.stored;
    await atEveryStep(kind, async (faults) => {
      // Each run gets its own copy of the preferences, so no run begins with what an earlier one
      // wrote.
      const device = new FakeDevice(faults, { preferences: new Map(preferences) });
      const done = await recordAll(openStore({ localOnly: true, device }).store);
      const { store } = openStore({ localOnly: true, device: device.restart() });
      const rounds = (await store.listRounds({ bookKey: 'imp_1' })).toReversed();
      const days = await store.listMetricDays();
      for (const round of rounds) {
        const stored = (await store.listRounds()).find(({ id }) => id === round.id)!;
        expect([stored.readChars, stored.translatedChars]).toEqual([round.readChars, round.translatedChars]);
        // The clock doesn't move, so a round has at most one day, and that day's running totals
        // must equal the round's own. A round without reading has no day and compares as 0.
        const day = days.find(({ roundId }) => roundId === round.id);
        expect(day?.readChars ?? 0).toBe(round.readChars);
        expect(day?.activeSeconds ?? 0).toBe(round.activeSeconds);
      }
      // What was said to be recorded is there, and nothing that was refused.
      const seconds = rounds.reduce((sum, { activeSeconds }) => sum + activeSeconds, 0);
      // A read without a round is fulfilled but records nothing, so it counts only if a round had
      // been begun. If the first step fails and the others succeed, 5 seconds are expected, not
      // 10. If only the reread fails, the last read goes to the first round and the sum is still
      // 10.
      expect(seconds).toBe(5 * [done[1] && done[0], done[4] && (done[0] || done[3])].filter(Boolean).length);
      expect(rounds).toHaveLength([done[0], done[3]].filter(Boolean).length);
    });
  },
);

test('a change that was under way when its account was deleted leaves nothing behind', async () => {
  const { store, session, service, device } = openStore();
  await store.ensureRound(bookOf('101'));
  const owner = session.scope.userId!;
  service.accounts.delete(owner);
  // These are deliberately not awaited yet, so that they are still under way when the flush learns
  // of the deletion. Some may be refused, and it doesn't matter which.
  const late = Promise.allSettled(
    Array.from({ length: 20 }, (_, i) => store.recordRead('101', [range(i, 1, 0, 9)], 5)),
  );
  await expect(store.flush()).rejects.toThrow('账号已注销');
  const after = store.ensureRound(bookOf('102'));
  await late;
  await after;
  const keys = [...device.stored.records.keys(), ...device.stored.preferences.keys()];
  expect(keys.filter((key) => key.includes(owner))).toEqual([]);
  // The session has a new owner by now, whose record must exist; otherwise simply wiping the
  // device would pass the check above.
  expect(keys.some((key) => key.includes(session.scope.userId!))).toBe(true);
});

test('a guest who has read or kept words has something to lose', async () => {
  const { store, device, session } = openStore({ localOnly: true });
  const owner = session.localScope.userId!;
  const has = () => ReadingLearningStore.hasGuestDataSync(owner);
  ReadingLearningStore.markOwnerHasVocab('', true);
  ReadingLearningStore.cachePrefs(device.preferences);
  expect([has(), ReadingLearningStore.hasGuestDataSync(''), ReadingLearningStore.hasGuestDataSync(undefined)]).toEqual([
    false,
    false,
    false,
  ]);

  ReadingLearningStore.markOwnerHasVocab(owner, true);
  expect(has()).toBe(true);
  // Taken back so that the next answers depend on the stored reading time alone, where a day of 0
  // seconds counts as nothing.
  ReadingLearningStore.markOwnerHasVocab(owner, false);
  await device.preferences.set(`${dailyPrefix(owner)}imp_1`, '{"2026-03-07":0}');
  expect(has()).toBe(false);
  await device.preferences.set(`${dailyPrefix(owner)}imp_1`, '{"2026-03-07":1}');
  expect(has()).toBe(true);
  await device.preferences.remove(`${dailyPrefix(owner)}imp_1`);
  await store.ensureRound(book);
  expect(has()).toBe(true);
});

test('an operation of an account that is no longer there tells so', async () => {
  const { store, session, service } = openStore();
  await session.restore();
  const { scope } = session;
  service.accounts.revoke(scope.userId!);
  await store.ensureRound(bookOf('101'));
  await expect(store.flush()).rejects.toThrow(SessionChangedException);
  // The scope was taken before the account was revoked. A flush for it must reject too, not end
  // quietly as if everything had been sent.
  await expect(store.flush(scope)).rejects.toThrow(SessionChangedException);
});
