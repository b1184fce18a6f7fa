import { expect, test, vi } from 'vitest';
import { failed, succeeded } from '../../../../service/replies.ts';
import { lost, replaced } from '../../../../service/trouble.ts';
import { startServices } from '../../../app/testing/app_in_tests.ts';
import { FakeViewContext } from '../../../app/testing/fake_view_context.ts';
import { LibraryBook } from '../../../data/library/library_book.ts';
import { bookToImport } from '../../../data/library/testing/library_in_tests.ts';
import { readAllProgress } from '../../../data/reading/reading_stats.ts';
import { VocabDraft } from '../../../data/vocab/vocab_draft.ts';
import { chinese, english } from '../../../ui/testing/languages.ts';
import { MeState } from '../me_state.ts';
import { shownTitle } from './listed_book.ts';
import { loadNotesByBook } from './notes_by_book.ts';
import { openOwnBook, visitBook } from './open_own_book.ts';
import { ReadingListState } from './reading_list_state.ts';
import { readingRows } from './reading_rows.ts';
import { visitPeriod } from './visit_period.ts';

async function catalogWithBook() {
  const app = await startServices('catalog');
  const { list } = await app.scope.catalogRepository.books({ page: 1 });
  const [{ id, title }] = list as [{ id: string | number; title: string }];
  return { ...app, id: String(id), title };
}

test('where service and library both know a book, the newer holds and the other fills its gaps', () => {
  const own = (bookId: string, year: number, fraction = 0.5) =>
    new LibraryBook({
      bookId,
      title: 'Own',
      coverUrl: 'own.png',
      ratingBadge: 'own',
      fraction,
      lastOpenedAt: new Date(year, 5),
    });
  const rows = readingRows(
    [own('1', 2025), own('2', 2021), own('unread', 2026, 0)],
    [
      { book: { id: 1, title: 'Theirs', rating: { badge: '神作' } }, percent: 0.1, updated_at: '2024-06-01T00:00:00Z' },
      { book: { id: 2, title_zh: '他们的' }, finished_at: '2023-06-01T00:00:00Z', updated_at: '2026-06-01T00:00:00Z' },
      { book_id: 3, finished_at: 'some day', updated_at: '2022-06-01T00:00:00Z' },
      { percent: 1 },
    ],
  );
  expect(
    rows.map((row) => [shownTitle(english, row), row.coverUrl, row.badge, row.time.getFullYear(), row.finished]),
  ).toEqual([
    ['Own', 'own.png', '神作', 2025, false],
    ['他们的', 'own.png', 'own', 2023, true],
    ['Unknown book', '', '', 2022, true],
  ]);
});

test('search, year and badge narrow a tab together, and leave its count alone', async () => {
  const { scope, service } = await startServices('catalog');
  const item = (id: number, year: number, badge = '') => ({
    book: { id, title: `Book ${id}`, title_zh: `书${id}`, rating_badge: badge },
    percent: 0.5,
    updated_at: `${year}-06-01T00:00:00Z`,
  });
  const list = [item(1, 2023, '神作'), item(2, 2024), item(12, 2024, '神作')];
  service.on('GET', '/api/app/v1/progress/list', () => succeeded({ list, total: 3 }));
  const state = new ReadingListState(scope, 'reading');
  await state.reload();
  const shown = (language = english) =>
    state.groups(language).map(([year, rows]) => `${year}: ${rows.map(({ id }) => id)}`);
  expect(shown()).toEqual(['2024: 2,12', '2023: 1']);
  state.show({ badge: '神作' });
  state.search(' BOOK 1');
  expect([shown(), shown(chinese)]).toEqual([['2024: 12', '2023: 1'], []]);
  state.show({ year: 2023 });
  expect([shown(), state.years, state.rowsOf('all').length]).toEqual([['2023: 1'], [2024, 2023], 3]);
});

test('a record deleted without a network stays away, and the service hears of it later', async () => {
  const { scope, service, id } = await catalogWithBook();
  const { library, catalogRepository } = scope;
  await library.updateProgress(id, 'cfi', 0.9);
  await library.markFinished(id, true);
  const finishedAtService = async () =>
    (await readAllProgress((page) => catalogRepository.progressList(page))).filter((row) => row['finished_at']).length;
  const state = new ReadingListState(scope, 'finished');
  await state.reload();
  for (const path of ['progress', 'progress/finished']) service.disturb(`/api/app/v1/${path}`, lost, 20);
  state.selection.select([id]);
  await state.deleteSelected();
  expect([state.rowsOf('all'), await finishedAtService()]).toEqual([[], 1]);
  service.calm();
  await vi.waitFor(async () => {
    await library.sync();
    expect(await finishedAtService()).toBe(0);
  });
});

test.each([
  ['reader', true],
  ['catalog', false],
] as const)('%s edition: a selection outlives a new guest: %s', async (edition, outlives) => {
  const { scope } = await startServices(edition);
  const state = new ReadingListState(scope, 'reading');
  state.selection.select(['imp_1']);
  await scope.session.becomeNewGuest();
  expect(state.selection.active).toBe(outlives);
});

test('a service that refuses the list and the Me tab below it is not asked for new guests without end', async () => {
  const { scope, service } = await startServices('catalog');
  for (const path of ['progress/list', 'notes']) {
    service.disturb(
      `/api/app/v1/${path}`,
      replaced(() => failed(401, 40101, '')),
      50,
    );
  }
  const me = new MeState(scope);
  const state = new ReadingListState(scope, 'reading');
  await me.reload();
  await vi.waitFor(() => expect([state.data.value, me.accountStatus]).toEqual([[], 'current']));
  expect(service.log.filter(({ path }) => path.endsWith('/auth/guest')).length).toBeLessThan(4);
});

test('notes are counted book by book, the most first, with titles from library, catalogue or reading records', async () => {
  const { scope, id, title } = await catalogWithBook();
  const own = await scope.library.importFile(await bookToImport('Mine'));
  await scope.library.markFinished(own.id, true);
  await scope.excerpts.save(own.id, new VocabDraft({ surface: 'An excerpt.' }));
  const round = { serverBookId: undefined, language: '', level: 0, cefr: '', wordCount: 0 };
  await scope.makeLearningStore().ensureRound({ ...round, bookKey: 'imp_read', title: 'Read and removed' });
  for (const book of [id, id, 'imp_read', 'imp_removed']) await scope.notes.add(book, 'A note', 'cfi', 'quote');
  const { books, failed: failures } = await loadNotesByBook(scope);
  const shown = (tab: keyof typeof books) =>
    books[tab].map((book) => [shownTitle(english, book), book.count, book.status]);
  expect([shown('notes'), shown('excerpts'), failures]).toEqual([
    [
      [title, 2, undefined],
      ['Read and removed', 1, undefined],
      ['Imported book', 1, undefined],
    ],
    [['Mine', 1, 'finished']],
    [],
  ]);
});

test.each([
  [{ total: 3, list: [{ book_id: 1 }, { book_id: 1 }] }, []],
  [{ list: [{ book_id: 1 }, { book_id: 1 }, 'none'] }, [2]],
])('a broken list of bookmarks is named, and the other sources still count: %j', async (reply, counts) => {
  const { scope, service } = await startServices('catalog');
  await scope.notes.add('imp_1', 'A note', 'cfi', 'quote');
  service.disturb(
    '/api/app/v1/bookmarks',
    replaced(() => succeeded(reply)),
  );
  expect(await loadNotesByBook(scope)).toMatchObject({
    books: { bookmarks: counts.map((count) => ({ count })), notes: [{ count: 1 }] },
    failed: ['cloudBookmarks'],
    allFailed: false,
  });
});

test('a catalogue book is downloaded to be opened; one that can’t be had says so', async () => {
  const { scope, id } = await catalogWithBook();
  const context = new FakeViewContext('english', scope);
  await openOwnBook(context, 'imp_removed');
  expect(context.toast).toBe('Could not open the book. Check your connection or the local file.');
  void openOwnBook(context, id, 'cfi');
  await vi.waitFor(() => expect(context.navigator.top.name).toBe('/reader'), 20_000);
  expect(scope.library.byKey(id)?.downloaded).toBe(true);
});

test('a book that arrives late leaves the reader where they have gone meanwhile', async () => {
  const { scope, id } = await catalogWithBook();
  const context = new FakeViewContext('english', scope);
  const opening = openOwnBook(context, id);
  void context.navigator.push('/reader', () => null);
  const other = context.navigator.top;
  await opening;
  expect(other.isTop).toBe(true);
});

test.each([
  ['reader', /^\/reader$/],
  ['catalog', /^\/book\/imp_/],
] as const)('in the %s edition the row of an imported book leads to %s', async (edition, route) => {
  const { scope } = await startServices(edition);
  const context = new FakeViewContext('english', scope);
  void visitBook(context, (await scope.library.importFile(await bookToImport('Mine'))).id);
  await vi.waitFor(() => expect(context.navigator.top.name).toMatch(route));
});

test.each([
  ['2026-03-11T00:30', '2026-03-11T09:00', 'today'],
  ['2026-03-12T00:00', '2026-03-11T09:00', 'today'],
  ['2026-03-09T00:00', '2026-03-15T23:00', 'week'],
  ['2026-03-08T23:59', '2026-03-09T09:00', 'earlier'],
])('a visit at %s, seen at %s: %s', (visit, now, period) => {
  expect(visitPeriod(new Date(visit), new Date(now))).toBe(period);
});
