import { expect, test, vi } from 'vitest';
import { bookToImport, openLocalLibrary } from '../../../data/library/testing/library_in_tests.ts';
import { bookOf, openStore, range } from '../../../data/reading/testing/reading_in_tests.ts';
import { PromptStore } from '../../../data/settings/prompt_store.ts';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { atEveryStep } from '../../../platform/testing/faults.ts';
import { chinese, english } from '../../../ui/testing/languages.ts';
import { type DetailedBook, ReadingDetailState } from './reading_detail_state.ts';
import { roundOptions, roundSummary } from './round_texts.ts';

/** A device with one book, half read, of which 400 of 1000 characters were translated. */
async function halfRead() {
  const device = new FakeDevice();
  const library = await openLocalLibrary(device);
  const { id } = await library.importFile(await bookToImport('Emma'));
  await library.updateProgress(id, 'epubcfi(/6/2!/4/2)', 0.5);
  const { store } = openStore({ localOnly: true, device });
  await store.ensureRound(bookOf(id, { language: 'fr', level: 3, cefr: 'B2' }));
  await store.recordRead(id, [range(1, 1, 0, 1000)], 60);
  await store.recordTranslation(id, [range(1, 1, 0, 400)], 'sentence');
  const book: DetailedBook = { ...bookOf(id, { title: 'Emma' }), author: '', coverUrl: '', libraryId: id };
  return { device, book };
}

async function openDetails(device: FakeDevice, book: DetailedBook) {
  const library = await openLocalLibrary(device);
  const { store } = openStore({ localOnly: true, device });
  const services = { store, library, promptStore: new PromptStore(device.preferences) };
  const state = new ReadingDetailState(book.bookKey, book.libraryId, services);
  await vi.waitUntil(() => state.data);
  return { state, ...services };
}

test('a status shows at once, is stored in round and library, and ignores a second tap meanwhile', async () => {
  const { device, book } = await halfRead();
  const { state, library } = await openDetails(device, book);
  const outcomes = [state.setFinished(true), state.setFinished(false)];
  expect(state.finished).toBe(true);
  expect(await Promise.all(outcomes)).toEqual(['done', 'ignored']);
  expect(library.byId(book.bookKey)!.finishedAt).toBeDefined();
  await vi.waitFor(() => expect(state.data!.rounds[0]!.finishedAt).toBeDefined());
});

test('a change that was not stored says so, and its status is taken back', async () => {
  const { device, book } = await halfRead();
  const outcomes = new Set<string>();
  await atEveryStep('fail', async (faults) => {
    const copy = new FakeDevice(faults, structuredClone(device.stored));
    const { state } = await openDetails(copy, book);
    const outcome = await state.setFinished(true);
    outcomes.add(outcome);
    expect(state.finished).toBe(outcome === 'done');
    const [round] = await openStore({ localOnly: true, device: copy.restart() }).store.listRounds();
    expect(round!.finishedAt !== undefined).toBe(state.finished);
  });
  expect(outcomes).toEqual(new Set(['failed', 'done']));
});

test('reaching the end again shows the book as finished, though the reader had taken that back', async () => {
  const { device, book } = await halfRead();
  const { state, library } = await openDetails(device, book);
  await state.setFinished(false);
  expect(state.finished).toBe(false);
  await library.markFinished(book.bookKey, true);
  await state.refresh();
  expect(state.finished).toBe(true);
});

test("reading again begins a round with the library's values, from the book's beginning", async () => {
  const { device, book } = await halfRead();
  const { state, library, store } = await openDetails(device, book);
  await state.setFinished(true);
  state.selectRound(state.data!.rounds[0]!.id);
  expect(await state.reread(book)).toBe('done');
  expect(state).toMatchObject({ finished: false, roundId: undefined });
  expect(library.byId(book.bookKey)).toMatchObject({ cfi: '', fraction: 0, finishedAt: undefined });
  expect(await store.listRounds()).toMatchObject([
    { language: library.byId(book.bookKey)!.lang, level: 0, cefr: '', finishedAt: undefined },
    { language: 'fr', finishedAt: expect.any(Date) },
  ]);
});

test('two rounds are told apart, summed up and compared', async () => {
  const { device, book } = await halfRead();
  const { state, store } = await openDetails(device, book);
  const summary = async (roundIndex?: number) => {
    await state.refresh();
    const all = state.data!.chronologicalRounds;
    const id = all[roundIndex ?? -1]?.id;
    return roundSummary(english, state.data!.filterByRound(id).rounds, all, id);
  };
  expect(await summary()).toMatchObject({ heading: 'Reading records', comparison: undefined });

  await state.reread(book);
  await store.recordRead(book.bookKey, [range(1, 1, 0, 150)], 10);
  expect((await summary())!.comparison).toBe('150 characters in common. Compare rereads after 200.');
  await store.recordRead(book.bookKey, [range(1, 1, 0, 1000)], 10);
  await store.recordTranslation(book.bookKey, [range(1, 1, 0, 250)], 'word');
  expect(await summary()).toEqual({
    heading: 'Translation overview',
    shares: 'Independent reading 67.5% · Translation coverage 32.5%',
    lookups: 'Word lookups 1 · Sentence translations 1 · Paragraph translations 0',
    comparison: '1000 characters in common. Translation use fell by 15.0 percentage points.',
  });
  expect((await summary(0))!.shares).toBe('Independent reading 60.0% · Translation coverage 40.0%');

  const options = roundOptions(chinese, state.data!.chronologicalRounds);
  const labels = options.map(({ label }) => label.replace(/\d+年\d+月\d+日/, '今天'));
  expect(labels).toEqual(['总览', '今天（第 2 轮） · 在读', '今天（第 1 轮）']);
});
