import { expect, test, vi } from 'vitest';
import { Held, lost } from '../../../../service/trouble.ts';
import type { AppEdition } from '../../../app/edition.ts';
import { FakeViewContext } from '../../../app/testing/fake_view_context.ts';
import { ServiceConnection } from '../../../data/testing/service_connection.ts';
import { HttpVocabRepository } from '../../../data/vocab/http_vocab_repository.ts';
import { LocalVocabRepository } from '../../../data/vocab/local_vocab_repository.ts';
import { VocabDraft } from '../../../data/vocab/vocab_draft.ts';
import { WordTranslationActivityStore } from '../../../data/vocab/word_translation_activity.ts';
import { renewGuest } from '../testing/renew_guest.ts';
import { deleteWord } from './delete_word.tsx';
import { vocabList } from './vocab_list.ts';
import { VocabPageState } from './vocab_page_state.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

const path = '/api/app/v1/vocab';

async function open(edition: AppEdition, ...surfaces: string[]) {
  const connection = new ServiceConnection({ readerBootstrap: edition === 'reader' });
  const { session, device, client } = connection;
  const vocabRepository =
    edition === 'reader' ? new LocalVocabRepository(session, device) : new HttpVocabRepository(session, device, client);
  const wordActivity = new WordTranslationActivityStore(session, device);
  const save = (surface: string, sourceLang = 'en') => vocabRepository.add(new VocabDraft({ surface, sourceLang }));
  for (const surface of surfaces) await save(surface);
  const state = new VocabPageState({ edition, session, library: { books: [] }, vocabRepository, wordActivity });
  state.setInSight(true);
  await vi.waitUntil(() => state.data);
  const list = () => vocabList(state.data!, state.language, state.sort);
  const shown = () => list().words.flatMap(({ entry }) => (state.deleting.has(entry.id) ? [] : [entry.surface]));
  const entryOf = (surface: string) => state.data!.words.find(({ entry }) => entry.surface === surface)!.entry;
  return { ...connection, state, wordActivity, save, list, shown, entryOf };
}

test('every word of the device is filtered and ordered, however old', async () => {
  const { state, wordActivity, save, list, shown } = await open('reader');
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const [word, language] of [...Array(3).fill(['often', 'en-US']), ['chat', 'fra'], ['once', 'en']]) {
    vi.setSystemTime(Date.now() + 1);
    await save(word, language);
    await wordActivity.record({ surface: word, sourceLang: language });
  }
  vi.useRealTimers();
  await wordActivity.record({ surface: 'unsaved', sourceLang: 'it' });
  for (let i = 0; i < 100; i++) await save(`word${i}`);
  await state.refresh();

  expect(shown().slice(0, 5)).toEqual(['once', 'chat', 'often', 'word99', 'word98']);
  expect(list().languages).toEqual(new Set(['en', 'fr', 'it']));
  state.sortBy('frequency');
  state.filterBy('en');
  expect(shown().slice(0, 3)).toEqual(['often', 'once', 'word99']);
  expect(list().points!.map(({ value }) => value)).toEqual([...Array(13).fill(0), 4]);
  state.filterBy('it');
  expect([shown(), list().points?.length]).toEqual([[], 14]);
  state.filterBy('de');
  expect([shown(), list().points]).toEqual([[], undefined]);
});

test('the newest words show before the others, but never pass for all of them', async () => {
  const { session, device } = new ServiceConnection({ readerBootstrap: true });
  const vocabRepository = new LocalVocabRepository(session, device);
  const wordActivity = new WordTranslationActivityStore(session, device);
  for (let i = 0; i < 101; i++) await vocabRepository.add(new VocabDraft({ surface: `word${i}` }));
  const state = new VocabPageState({
    edition: 'reader',
    session,
    library: { books: [] },
    vocabRepository,
    wordActivity,
  });
  const counts = new Set<number | undefined>();
  state.addListener(() => counts.add(state.data?.words.length));
  const newest = await vocabRepository.list(100);
  vi.spyOn(vocabRepository, 'list').mockResolvedValueOnce(newest).mockRejectedValueOnce(new Error('Damaged'));
  state.setInSight(true);
  await vi.waitUntil(() => state.failed);
  await state.refresh();
  expect([state.failed, ...counts]).toEqual([false, undefined, 100, 101]);
});

test('what was saved while the words were out of sight is loaded when they come back, once', async () => {
  const { state, wordActivity, save, shown } = await open('reader', 'one');
  const load = vi.spyOn(wordActivity, 'load');
  state.setInSight(false);
  await save('two');
  await state.refresh();
  for (let step = 0; step < 3; step++) state.setInSight(true);
  expect(shown()).toEqual(['one']);
  await vi.waitFor(() => expect(shown()).toEqual(['two', 'one']));
  expect(load).toHaveBeenCalledOnce();
});

test('words show without their counts when those cannot be read', async () => {
  const { state, wordActivity, list } = await open('reader', 'one');
  vi.spyOn(wordActivity, 'load').mockRejectedValue(new Error('Damaged'));
  await state.refresh();
  expect(list()).toMatchObject({ words: [{ count: undefined }], points: undefined });
});

test('a word stays away from its yes on, also when the load after it fails', async () => {
  const { state, service, shown, entryOf } = await open('catalog', 'one', 'two');
  const [context, held] = [new FakeViewContext('english'), new Held()];
  service.disturb(`${path}/${entryOf('one').id}`, held.trouble);
  const deletion = deleteWord(context, state, entryOf('one'));
  expect(shown()).toEqual(['two']);
  await held.arrived;
  service.disturb(path, lost);
  held.release();
  await deletion;
  expect([shown(), state.failed, context.toast]).toEqual([['two'], false, 'Deleted “one”']);
});

test('a word that could not be deleted comes back, and the reader is told', async () => {
  const { state, service, shown, entryOf } = await open('catalog', 'one');
  const context = new FakeViewContext();
  service.disturb(`${path}/${entryOf('one').id}`, lost);
  await deleteWord(context, state, entryOf('one'));
  expect([shown(), context.toast]).toEqual([['one'], '网络不可用，删除失败']);
});

test.each([
  ['reader', 'en', 1],
  ['catalog', undefined, 0],
] as const)('a renewed guest of the %s edition has the filter %s and %d words', async (edition, language, words) => {
  const opened = await open(edition, 'one');
  const { state } = opened;
  state.filterBy('en');
  state.sortBy('frequency');
  await renewGuest(opened);
  await vi.waitFor(() => expect(state.data?.words).toHaveLength(words));
  expect(state).toMatchObject({ language, sort: 'frequency' });
});
