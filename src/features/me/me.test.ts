/*
 * Checks the figures and the account status of MeState against services started for each test, and
 * the monthly translation figures against a small store made by hand. The service tests disturb a
 * path with a held, refused, changed or lost reply, reload, and then compare the state or the
 * logged requests. Where something settles in the background, vi.waitFor polls for it.
 */
import { expect, test, vi } from 'vitest';
import { failed, succeeded } from '../../../service/replies.ts';
import { Held, lost, replaced } from '../../../service/trouble.ts';
import { startServices } from '../../app/testing/app_in_tests.ts';
import { bookToImport } from '../../data/library/testing/library_in_tests.ts';
import { LocalBookmarkStore } from '../../data/notes/local_bookmark_store.ts';
import type { ReadingLearningStore } from '../../data/reading/reading_learning_store.ts';
import { ReadingMetricDay } from '../../data/reading/reading_metric_day.ts';
import { ReadingRound } from '../../data/reading/reading_round.ts';
import { VocabDraft } from '../../data/vocab/vocab_draft.ts';
import { loadTranslationStats } from './me_figures.ts';
import { MeState } from './me_state.ts';

/**
 * Used both to disturb the profile request and to find it in the log.
 */
const profile = '/api/app/v1/me';

test('notes, excerpts and bookmarks are counted, also those that still lie among the preferences', async () => {
  const { scope } = await startServices('reader');
  const [{ id: first }, { id: second }] = [
    await scope.library.importFile(await bookToImport('A')),
    await scope.library.importFile(await bookToImport('B')),
  ];
  await scope.notes.add(first, 'A note', 'cfi', 'quote');
  await scope.excerpts.save(first, new VocabDraft({ surface: 'An excerpt.' }));
  await scope.excerpts.save('imp_removed', new VocabDraft({ surface: 'Of no book.' }));
  await new LocalBookmarkStore(scope, scope.session).add(first, 'cfi', '');
  const owner = scope.session.localScope.userId;
  // The second book's two bookmarks are written straight into the preferences, under a key that
  // holds owner and book.
  await scope.preferences.set(`vuna.bookmarks.v2.${owner}.${second}`, '[{"id":"a","cfi":"a"},{"id":"b","cfi":"b"}]');
  const state = new MeState(scope);
  await state.reload();
  // The 2 are one note and one excerpt; the excerpt of imp_removed, which is not in the library,
  // is left out. The 3 are one stored bookmark and two from the preferences.
  expect([state.notes.value, state.bookmarks.value, state.accountStatus]).toEqual([2, 3, 'current']);
});

test('a reload counts again at once, while it joins the request for the profile', async () => {
  const { scope, service } = await startServices('reader');
  const slow = new Held();
  service.disturb(profile, slow.trouble);
  const state = new MeState(scope);
  // Not awaited: the profile is held back, so this reload cannot end before the release below.
  const reloads = [state.reload()];
  await vi.waitFor(() => expect(state.notes.value).toBe(0));
  await scope.notes.add('imp_1', 'A note', 'cfi', 'quote');
  reloads.push(state.reload());
  // The old count stays visible until the new one is ready.
  expect(state.notes.value).toBe(0);
  await vi.waitFor(() => expect(state.notes.value).toBe(1));
  slow.release();
  await Promise.all(reloads);
  expect(service.log.filter(({ path }) => path === profile)).toHaveLength(1);
});

// The last two columns are the status in the end and the number of guest sign-ins. One refusal is
// healed by one new guest; 50 outlast the attempts, which stop after two.
test.each([
  ['reader', 1, 'current', 1],
  ['reader', 50, 'failed', 2],
  ['catalog', 50, 'failed', 2],
] as const)('%s edition: the profile is refused %i times', async (edition, times, status, newGuests) => {
  const { scope, service } = await startServices(edition);
  // Drops what starting up has logged, so that the guest requests counted below belong to the
  // reload.
  service.clearLog();
  service.disturb(
    profile,
    replaced(() => failed(401, 40101, '')),
    times,
  );
  const state = new MeState(scope);
  await state.reload();
  await vi.waitFor(() => expect([state.accountStatus, state.updatingAccount]).toEqual([status, false]));
  expect(service.log.filter((request) => request.path.endsWith('/auth/guest'))).toHaveLength(newGuests);
});

test.each([
  ['reader', 1],
  ['catalog', undefined],
] as const)(
  'in the %s edition a new guest leaves the count of notes at %s until the next comes',
  async (edition, kept) => {
    const { scope } = await startServices(edition);
    await scope.notes.add('imp_1', 'A note', 'cfi', 'quote');
    const state = new MeState(scope);
    await state.reload();
    // Left pending, so that the next line sees the state between the two guests.
    const change = scope.session.becomeNewGuest();
    expect(state.notes.value).toBe(kept);
    await change;
    // The reader edition still has its 1; the catalog edition goes from undefined to 0.
    await vi.waitFor(() => expect([state.notes.value, state.accountStatus]).toEqual([kept ?? 0, 'current']));
  },
);

// A total is taken over the list's length, as 2500 with an empty list shows. Without one, 1999
// entries are counted, but 2000 give no figure, and neither does a lost reply.
test.each([
  [replaced(() => succeeded({ total: 2500, list: [] })), 2500],
  [replaced(() => succeeded({ list: Array(1999).fill({}) })), 1999],
  [replaced(() => succeeded({ list: Array(2000).fill({}) })), undefined],
  [lost, undefined],
])('the service’s bookmarks, reply %#: a figure fails on its own', async (trouble, count) => {
  const { scope, service } = await startServices('catalog');
  const state = new MeState(scope);
  // Loads once undisturbed, so the second reload has to replace an earlier result. The notes keep
  // their 0 whatever happens to the bookmarks.
  await state.reload();
  service.disturb('/api/app/v1/bookmarks', trouble);
  await state.reload();
  expect([state.bookmarks.value, state.notes.value]).toEqual([count, 0]);
});

test('this month’s lookups come from the days of a round, or from all of it when it has none', async () => {
  // Takes the month as people write it, while Date counts from 0: 3 becomes the 2nd of March. The
  // id doubles as the book key, by which the store picks the days.
  const round = (id: string, wordLookups: number, month: number) =>
    new ReadingRound({ id, bookKey: id, wordLookups, keepsDays: true, updatedAt: new Date(2026, month - 1, 2) });
  const day = (key: string, wordLookups: number) =>
    new ReadingMetricDay({ roundId: 'days', bookKey: 'days', day: key, wordLookups });
  // Read on the first of the month, before a flight west to where it was still the last of the month before.
  const flown = { id: 'flown', bookKey: 'flown', keepsDays: true, updatedAt: new Date(2026, 1, 28, 21) };
  const days = [
    day('2026-02-28', 4),
    day('2026-03-01', 5),
    day('2026-03-02', 7),
    new ReadingMetricDay({ roundId: 'flown', bookKey: 'flown', day: '2026-03-01', wordLookups: 1000 }),
  ];
  // Has just the two methods this calculation is given to read from; calling another would throw.
  const store: Partial<ReadingLearningStore> = {
    listRounds: async () => [
      round('days', 7, 3),
      round('whole', 20, 3),
      round('earlier', 100, 2),
      new ReadingRound(flown),
    ],
    listMetricDays: async (books) => days.filter(({ bookKey }) => books?.has(bookKey)),
  };
  const { total, month } = await loadTranslationStats(store as ReadingLearningStore, new Date(2026, 2, 9));
  expect([total.wordLookups, month.wordLookups]).toEqual([127, 1023]);
});
