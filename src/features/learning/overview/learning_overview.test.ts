import { expect, test, vi } from 'vitest';
import { lost } from '../../../../service/trouble.ts';
import { dayKey } from '../../../common/format/format_date.ts';
import { BookDetail } from '../../../data/library/book_detail.ts';
import { LibraryBook } from '../../../data/library/library_book.ts';
import { ReadingRound } from '../../../data/reading/reading_round.ts';
import { dailyPrefix } from '../../../data/reading/reading_time.ts';
import { bookOf, openStore, range } from '../../../data/reading/testing/reading_in_tests.ts';
import { renewGuest } from '../testing/renew_guest.ts';
import { type LearningData, loadLearningData } from './learning_data.ts';
import { learningOverview } from './learning_overview.ts';
import { OverviewState } from './overview_state.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

const today = dayKey(new Date());
const on = (day: number) => new Date(2026, 2, day);
const sourcesOf = ({ store }: ReturnType<typeof openStore>) => ({
  store,
  library: { books: [] },
  catalog: undefined,
});

const data: LearningData = {
  rounds: [
    { id: 'a2', bookKey: 'a', title: 'begun again', language: 'en', level: 2, startedAt: on(9), updatedAt: on(1) },
    { id: 'a1', bookKey: 'a', title: 'last read', language: 'en', level: 3, updatedAt: on(2), readChars: 700 },
    { id: 'b1', bookKey: 'b', language: 'it', updatedAt: on(5), finishedAt: on(5), wordLookups: 4 },
    { id: 'c1', bookKey: 'only opened', language: 'en', updatedAt: on(20) },
    { bookKey: 'only timed' },
  ].map((fields) => new ReadingRound(fields)),
  metricDays: [],
  secondsByBook: new Map([
    ['b', new Map(Object.entries({ '2020-01-01': 100, [today]: 20 }))],
    ['only timed', new Map([[today, 1]])],
  ]),
  meta: new Map(),
  stale: false,
};

test.each([
  [{}, ['a', 'b', 'only timed'], { books: 3, rounds: 3, seconds: 121, readChars: 700, wordLookups: 4 }, 21],
  [{ language: 'it' }, ['b'], { books: 1, rounds: 1, seconds: 120, readChars: 0 }, 20],
  [{ language: '' }, ['only timed'], { books: 1, rounds: 0 }, 1],
  [{ level: 0 }, ['b', 'only timed'], { books: 2 }, 21],
  [{ language: 'en', level: 3 }, ['a'], { rounds: 1, readChars: 700 }, 0],
  [{ level: 2 }, [], { books: 0 }, 0],
])('the filters %j leave the books %j', (filters, books, totals, secondsToday) => {
  const overview = learningOverview(data, filters);
  expect(overview.books.map(({ bookKey }) => bookKey)).toEqual(books);
  expect(overview).toMatchObject({ totals, hasReading: true, languages: new Set(['en', 'it', '']) });
  expect(overview.days.at(-1)!.seconds).toBe(secondsToday);
});

test('a tile is named by the round last read in, and books that were only opened are no reading', () => {
  expect(learningOverview(data, {}).books[0]!.latest.title).toBe('last read');
  expect(learningOverview({ ...data, rounds: [data.rounds[3]!] }, {}).hasReading).toBe(false);
});

test('rounds are completed from library and catalogue, and a book with nothing but time gets one', async () => {
  const { store, session, device } = openStore();
  await store.ensureRound(bookOf('imp_own', { language: 'EN_us', level: 3 }));
  for (const key of ['7', '8']) await store.ensureRound(bookOf(key, { language: 'xyzw' }));
  const timeOf = (key: string, seconds: number) =>
    device.preferences.set(dailyPrefix(session.localScope.userId!) + key, JSON.stringify({ [today]: seconds }));
  await Promise.all([timeOf('imp_timed', 5), timeOf('imp_untouched', 0)]);
  const books = [
    { id: 'imp_own', title: 'Own', level: 4, cefr: 'C1', fraction: 0.97, finishedAt: new Date() },
    { id: 'imp_timed', title: 'Timed', lang: 'fra' },
    { id: 'srv_7', bookId: '7', title: 'Old name', fraction: 0.25 },
  ].map((fields) => new LibraryBook(fields));
  const getBook = async (id: string) => {
    if (id !== '7') throw new Error('Withdrawn');
    return BookDetail.fromJson({ id, title: 'Seven', level: 2, cover_url: '/7.png' });
  };

  const { rounds, meta } = await loadLearningData({ store, library: { books }, catalog: { getBook } });
  expect(Object.fromEntries(rounds.map((round) => [round.bookKey, round]))).toEqual({
    imp_own: expect.objectContaining({ title: 'Own', language: 'en', level: 3, cefr: 'C1' }),
    imp_timed: expect.objectContaining({ id: '', title: 'Timed', language: 'fr' }),
    7: expect.objectContaining({ title: 'Seven', language: 'xyzw', level: 2 }),
    8: expect.objectContaining({ title: '' }),
  });
  expect(meta.get('7')).toMatchObject({ coverUrl: '/7.png', progress: 0.25 });
  expect(meta.get('imp_own')?.progress).toBe(1);
});

test("the chart's oldest day has what was read on it", async () => {
  const opened = openStore({ localOnly: true });
  const now = new Date();
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(now.getFullYear(), now.getMonth(), now.getDate() - 13) });
  await opened.store.ensureRound(bookOf('imp_a'));
  await opened.store.recordRead('imp_a', [range(1, 1, 0, 10)], 5);
  vi.useRealTimers();
  expect(learningOverview(await loadLearningData(sourcesOf(opened)), {}).days[0]!.readChars).toBe(10);
});

test("the note on a failed sync stays with its data, whatever the page's store is asked next", async () => {
  const opened = openStore();
  const state = new OverviewState(opened.session, sourcesOf(opened));
  await opened.session.restore();
  opened.service.disturb('/api/app/v1/reading/rounds', lost);
  await state.refresh();
  await opened.store.listRounds({ bookKey: 'imp_a' });
  expect(state.data!.stale).toBe(true);
  await state.refresh();
  expect(state.data!.stale).toBe(false);
});

test.each([
  ["the device's reader keeps", true, { level: 0 }, 1],
  ['another account loses', false, {}, 0],
])('when the guest session is renewed, %s filters and figures', async (_, localOnly, filters, rounds) => {
  const opened = openStore({ localOnly });
  const { store, session } = opened;
  await store.ensureRound(bookOf('imp_a'));
  await store.recordRead('imp_a', [range(1, 1, 0, 10)], 5);
  const state = new OverviewState(session, sourcesOf(opened));
  await state.refresh();
  state.filter({ level: 0 });

  await renewGuest(opened);
  await vi.waitFor(() => expect(state.data?.rounds).toHaveLength(rounds));
  expect(state.filters).toEqual(filters);
});
