/*
 * Checks that lists which the preferences held as one text each are taken over whole, even when a
 * write fails or the app ends on the way. A case puts the older text on a fake device, makes one
 * change through the real store, makes it again if it was refused, and reads the result after a
 * restart. The older items and the change must then both be there, once. A second table gives the
 * stores a text cut short, which they must report and leave in place.
 */
import { expect, test, vi } from 'vitest';
import type { DeviceStorage } from '../../platform/storage/device_storage.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { atEveryStep } from '../../platform/testing/faults.ts';
import { BrowseHistory } from '../history/browse_history.ts';
import { SearchHistory } from '../history/search_history.ts';
import { LocalBookmarkStore } from '../notes/local_bookmark_store.ts';
import { NoteRepository } from '../notes/note_repository.ts';
import { ReadingLearningStore } from '../reading/reading_learning_store.ts';
import { bookOf, openStore, range } from '../reading/testing/reading_in_tests.ts';
import type { SessionManager } from '../session/session_manager.ts';
import { LocalExcerptStore } from '../vocab/local_excerpt_store.ts';
import { LocalVocabRepository } from '../vocab/local_vocab_repository.ts';
import { VocabDraft } from '../vocab/vocab_draft.ts';
import { VocabEntry } from '../vocab/vocab_entry.ts';
import { VocabQueue } from '../vocab/vocab_queue.ts';
import { WordTranslationActivityStore } from '../vocab/word_translation_activity.ts';
import { RecordOwner } from './record_owner.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

/**
 * One case of the table: `stored` is written as JSON, `change` runs while faults occur, and `read`
 * must then give `expected`.
 */
interface OlderForm {
  readonly name: string;
  /** What the preferences held, by the beginning of the key, which ends with the owner. */
  readonly stored: Readonly<Record<string, unknown>>;
  /** After the owner, for what was kept book by book. */
  readonly book?: string;
  /** A change that must neither be lost nor undone. */
  readonly change: (storage: DeviceStorage, session: SessionManager) => Promise<unknown>;
  readonly read: (storage: DeviceStorage, session: SessionManager) => Promise<unknown>;
  readonly expected: unknown;
  /** A reader without an account has something to lose. */
  readonly counts?: boolean;
}

const time = '2025-03-07T08:00:00.000Z';
const round = { device_id: 'd', revision: 4, started_at: time, updated_at: time, read_chars: 7, active_seconds: 60 };
const day = { device_id: 'd', day: '2025-03-07', read_chars: 110, active_seconds: 60 };
const note = { cfi: 'c', quote: 'q', created_at: time };
/**
 * Without a creation time, so that a time found later can only come from the change.
 */
const words = Array.from({ length: 120 }, (_, i) => ({
  id: `local_${i}`,
  surface: `w${i}`,
  gloss: '义',
  created_at: null,
}));
/**
 * A new store for each use, so that what is read does not come from the memory of the store that
 * made the change.
 */
const storeOf = (storage: DeviceStorage, session: SessionManager) =>
  new ReadingLearningStore({ localOnly: true, session, storage });
/**
 * One line of text shows both which items are left and in what order.
 */
const textOf = (items: readonly object[], key: string) =>
  items.map((item) => (item as Record<string, unknown>)[key]).join(' ');

/**
 * Each change touches one item and leaves others alone. That shows both mistakes: an older text
 * that was dropped, and one taken over a second time, which would bring back a deleted item or
 * undo a count.
 */
const olderForms: readonly OlderForm[] = [
  {
    name: 'rounds and their days',
    stored: {
      'vuna.reading.learning.v1': [
        {
          ...{ ...round, id: 'r1', book_key: 'imp_1' },
          read_ranges: [range(1, 1, 0, 100), range(2, 1, 0, 10)],
          translation_ranges: [range(1, 1, 90, 200)],
        },
        { ...round, id: 'r2', book_key: 'imp_1', started_at: '2024-03-07T08:00:00Z', read_ranges: [range(1, 1, 0, 5)] },
        { ...round, id: 'r3', book_key: 'imp_2', read_ranges: null },
      ],
      'vuna.reading.metric.v1': [{ ...day, round_id: 'r1', book_key: 'imp_1' }, null],
    },
    // The older ranges of "r1" cover 100 + 10 characters. Reading 50 to 120 extends the first to
    // 120, which makes 130, with 65 seconds and revision 5. Of the translated 90 to 200, the
    // expected 30 are those within what was read, 90 to 120.
    change: (storage, session) => storeOf(storage, session).recordRead('imp_1', [range(1, 1, 50, 120)], 5),
    async read(storage, session) {
      const store = storeOf(storage, session);
      const rounds = [
        ...(await store.listRounds({ bookKey: 'imp_1' })),
        ...(await store.listRounds({ bookKey: 'imp_2' })),
      ];
      // The present day is expected to hold 130 and 65, the totals of the round so far, and not
      // the 20 and 5 that the change added. The older day keeps its 110 and 60, and the null
      // beside it is passed over.
      return [
        rounds.map(({ id, revision, activeSeconds, readChars, translatedChars }) =>
          [id, revision, activeSeconds, readChars, translatedChars].join(' '),
        ),
        (await store.listMetricDays()).map(({ readChars, activeSeconds }) => `${readChars} ${activeSeconds}`),
      ];
    },
    expected: [
      ['r1 5 65 130 30', 'r2 4 60 5 0', 'r3 4 60 0 0'],
      ['110 60', '130 65'],
    ],
    counts: true,
  },
  {
    name: 'notes',
    stored: {
      'vuna.notes.v1': [
        { ...note, id: 1, book_id: 'imp_1', body: 'one' },
        { ...note, id: 2, book_id: 'imp_2', body: 'two' },
        { ...note, id: 3, book_id: 'imp_1', body: 'three' },
      ],
    },
    // The older text has the id as a number, while it is removed by the string "1". The notes of
    // the other book stand in the same text and must stay.
    change: (storage, session) => new NoteRepository(storage, session).remove('imp_1', '1'),
    read: async (storage, session) => {
      const notes = new NoteRepository(storage, session);
      return textOf([...(await notes.list('imp_1')), ...(await notes.list('imp_2'))], 'body');
    },
    expected: 'three two',
  },
  {
    name: 'bookmarks',
    stored: {
      'vuna.bookmarks.v2': [
        { id: 'a', cfi: '1', created_at: '2025-03-07T08:00:00' },
        { id: 'b', cfi: '2' },
      ],
    },
    book: '.imp_1',
    // Bookmark "b" has no creation time in the older text and must be found all the same.
    change: (storage, session) => new LocalBookmarkStore(storage, session).remove('imp_1', 'b'),
    read: async (storage, session) => textOf(await new LocalBookmarkStore(storage, session).list('imp_1'), 'cfi'),
    expected: '1',
  },
  {
    name: 'excerpts',
    stored: {
      'vuna.excerpts.v2': [
        { id: 'local:en:A.', surface: 'A.' },
        { id: 'local:en:B.', surface: 'B.' },
      ],
    },
    book: '.imp_1',
    change: (storage, session) => new LocalExcerptStore(storage, session).remove('imp_1', 'local:en:A.'),
    read: async (storage, session) => textOf(await new LocalExcerptStore(storage, session).list('imp_1'), 'surface'),
    expected: 'B.',
  },
  {
    name: 'words',
    stored: {
      'vuna.reader.vocab.v1': [...words, { id: 'e', surface: 'A.', entry_type: 'sentence', book_id: 'imp_1' }],
    },
    // Of 121 entries one is deleted. "w100" is there already, so adding it leaves 120 and moves it
    // to the front, with its old id and gloss but a creation time.
    async change(storage, session) {
      const vocabulary = new LocalVocabRepository(session, storage);
      await vocabulary.delete(new VocabEntry({ id: 'local_1' }));
      await vocabulary.add(new VocabDraft({ surface: 'w100' }));
    },
    async read(storage, session) {
      const vocabulary = new LocalVocabRepository(session, storage);
      const entries = await vocabulary.list(200);
      const { id, gloss, createdAt } = entries[0]!;
      // The beginning shows that "w1" is gone and the order kept; the end shows that the last
      // entries came along, the sentence among them.
      const ends = [entries.slice(1, 4), entries.slice(-2)].map((part) => textOf(part, 'surface'));
      return [
        [id, gloss, createdAt !== undefined, ...ends],
        [entries.length, await vocabulary.stats(), (await vocabulary.excerptsForBook('imp_1')).length],
      ];
    },
    expected: [
      ['local_100', '义', true, 'w0 w2 w3', 'w119 A.'],
      [120, { total: 120, sentences: 1 }, 1],
    ],
    counts: true,
  },
  {
    name: 'lookups',
    stored: {
      'vuna.word-activity.v1': {
        words: { '["en","bank"]': 3, '["de","bank"]': 1, '["en","shore"]': 0 },
        days: { '2024-12-31': { en: 3 }, '2025-03-07': { de: 1 } },
        lastTranslatedAt: { '["en","bank"]': time },
      },
    },
    // "Bank" must count for the stored "bank" of the same language, which raises 3 to 4 and leaves
    // the German one at 1.
    change: (storage, session) =>
      new WordTranslationActivityStore(session, storage).record({ surface: 'Bank', sourceLang: 'en' }),
    async read(storage, session) {
      const activity = await new WordTranslationActivityStore(session, storage).load();
      const counts = ['en', 'de'].map((sourceLang) => activity.count({ surface: 'bank', sourceLang }));
      // Months count from 0, so these are 31 December 2024 and 7 March 2025. The present day has
      // just the new lookup. "shore", with a count of 0, is not among the two words.
      const days = [new Date(2024, 11, 31), new Date(2025, 2, 7), new Date()].map((date) => activity.countOnDay(date));
      return [...counts, activity.words.size, ...days];
    },
    expected: [4, 1, 2, 3, 1, 1],
    counts: true,
  },
  {
    name: 'drafts that wait for the service',
    stored: {
      'vuna.vocab.pending.v2': [
        { id: '1', draft: { surface: 'a' } },
        { id: '2', draft: { surface: 'b' } },
      ],
    },
    // The queue is used under the offline owner, not under the reader of the session.
    change: (storage) => new VocabQueue(storage).drop(RecordOwner.offline, ({ id }) => id === '1'),
    read: async (storage) => (await new VocabQueue(storage).items(RecordOwner.offline)).map(({ id }) => id),
    expected: ['2'],
  },
  {
    name: 'visits',
    stored: { 'vuna.browse.owner.v1': [{ id: 7, title: 'T', at: time }] },
    // The new visit comes before the older one, hence "8 7".
    change: ({ preferences }) =>
      new BrowseHistory(preferences, undefined).record({ id: '8', title: '', author: '', coverUrl: '' }),
    async read({ preferences }) {
      const visits = new BrowseHistory(preferences, undefined);
      await visits.load();
      return textOf(visits.entries, 'id');
    },
    expected: '8 7',
  },
  {
    name: 'searches',
    stored: { 'vuna.search.history.owner.v1': ['emma', 'austen'] },
    // A search made before moves to the front and is not listed twice.
    change: ({ preferences }) => new SearchHistory(preferences, undefined).add('austen'),
    async read({ preferences }) {
      const searches = new SearchHistory(preferences, undefined);
      await searches.load();
      return searches.items;
    },
    expected: ['austen', 'emma'],
  },
];

// Nine forms with two kinds of fault make 18 tests; the first two values of a row fill in the
// title.
test.each(olderForms.flatMap((form) => (['fail', 'stop'] as const).map((kind) => [form.name, kind, form] as const)))(
  '%s of the older form are taken over whole, although a write should %s',
  async (_, kind, { stored, book = '', change, read, expected, counts = false }) => {
    const { device, session } = openStore({ localOnly: true });
    const owner = session.localScope.userId!;
    // Begins with what opening the store has left on the device, so that the sessions opened below
    // start from the same state.
    const before = new Map(device.stored.preferences);
    for (const [key, value] of Object.entries(stored)) {
      // Written for both owners, since some cases work under the session's reader and others
      // without a session. For bookmarks the key ends with the owner and then ".imp_1".
      for (const id of [owner, 'offline']) before.set(`${key}.${id}${book}`, JSON.stringify(value));
    }
    await atEveryStep(kind, async (faults) => {
      // A copy for each run, because taking over removes the older text.
      const first = new FakeDevice(faults, { preferences: new Map(before) });
      const open = (storage: FakeDevice) => openStore({ localOnly: true, device: storage });
      const { session: reader } = open(first);
      const hasAnything = (storage: FakeDevice) => {
        // Takes back what an earlier run may have noted in memory, so that the answer comes from
        // what this device has stored.
        ReadingLearningStore.markOwnerHasVocab(owner, false);
        ReadingLearningStore.cachePrefs(storage.preferences);
        return ReadingLearningStore.hasGuestDataSync(owner);
      };
      expect(hasAnything(first)).toBe(counts);
      // The fault may hit the change or leave it whole; both are allowed, and only the outcome is
      // noted.
      const done = await change(first, reader).then(
        () => true,
        () => false,
      );
      // After a "stop" the app begins anew on a restarted device; after a "fail" it goes on with
      // the same one.
      const second = kind === 'stop' ? first.restart() : first;
      // Only a refused change is made again. Repeated after a success, the lookup of "bank" would
      // give 5 instead of 4.
      if (!done) await change(second, open(second).session);
      const last = first.restart();
      // The older text is gone by now, so for words and lookups the answer rests on the marks kept
      // beside the records.
      expect(hasAnything(last)).toBe(counts);
      expect(await read(last, open(last).session)).toEqual(expected);
    });
  },
);

// Each row names the key that holds the broken text, the message expected and an operation that
// has to read it. Rounds and their days have a key each, and damage to either one stops
// `ensureRound`.
test.each([
  [
    'vuna.notes.v1',
    '笔记格式无效',
    (device, session) => new NoteRepository(device, session).add('imp_1', 'b', 'c', 'q'),
  ],
  [
    'vuna.reading.learning.v1',
    '阅读记录格式无效',
    (device, session) => storeOf(device, session).ensureRound(bookOf('imp_1')),
  ],
  [
    'vuna.reading.metric.v1',
    '阅读记录格式无效',
    (device, session) => storeOf(device, session).ensureRound(bookOf('imp_1')),
  ],
  [
    'vuna.reader.vocab.v1',
    '本机查词记录格式损坏',
    (device, session) => new LocalVocabRepository(session, device).list(100),
  ],
  [
    'vuna.word-activity.v1',
    '查词统计格式无效',
    (device, session) => new WordTranslationActivityStore(session, device).record({ surface: 'a', sourceLang: 'en' }),
  ],
] satisfies [string, string, OlderForm['change']][])(
  'a damaged text under "%s" is told and stays',
  async (key, message, change) => {
    const { device, session } = openStore({ localOnly: true });
    const damaged = `${key}.${session.localScope.userId}`;
    // JSON that breaks off within a string, so it cannot be decoded.
    await device.preferences.set(damaged, '{"cut off');
    await expect(change(device, session)).rejects.toThrow(message);
    // `takeOver` removes the preference only after the divided text has been stored. An exception
    // before that leaves the text as it was and no record behind, so nothing is half taken over.
    expect([device.stored.preferences.get(damaged), device.stored.records.size]).toEqual(['{"cut off', 0]);
  },
);
