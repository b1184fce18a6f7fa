/*
 * Checks the vocabulary and the excerpts of device books against a fake device: order, merging,
 * pages, counts, failing writes and the end of a session. `open` builds a session and a repository
 * over one device. Tests that must see what was really stored open another repository on
 * `device.restart()`, or look into `device.stored`.
 */
import { expect, test, vi } from 'vitest';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { atEveryStep } from '../../platform/testing/faults.ts';
import { ReadingLearningStore } from '../reading/reading_learning_store.ts';
import { ServiceConnection } from '../testing/service_connection.ts';
import { LocalExcerptStore } from './local_excerpt_store.ts';
import { LocalVocabRepository } from './local_vocab_repository.ts';
import { isSentenceVocabSurface, VocabDraft } from './vocab_draft.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

function open(device = new FakeDevice()) {
  const { session } = new ServiceConnection({ device });
  return { device, session, words: new LocalVocabRepository(session, device) };
}

/**
 * The gloss is 义 unless `more` replaces it, so a test that wants none has to pass an empty one.
 */
const word = (surface: string, more: Partial<VocabDraft> = {}) => new VocabDraft({ surface, gloss: '义', ...more });
const surfaces = (entries: readonly { readonly surface: string }[]) => entries.map(({ surface }) => surface).join(' ');

// The text is trimmed first, so the blanks around ` stop. ` don't count and its full stop does.
// The last two have neither a blank inside nor an end mark.
test.each([
  ['two words', true],
  [' stop. ', true],
  ['好吗？', true],
  ['don’t', false],
  ['爱', false],
])('"%s" is a sentence: %s', (surface, expected) => expect(isSentenceVocabSurface(surface)).toBe(expected));

test('a word saved again comes first and keeps what the new draft doesn’t say', async () => {
  const { words } = open();
  const first = await words.add(word('bank', { contextSentence: 'The bank.', bookId: 'imp_1' }));
  await words.add(word('bank', { sourceLang: 'de' }));
  // The empty gloss keeps the known one, while the empty context sentence counts as said and
  // replaces the old one. The book isn't mentioned, so `imp_1` stays, as do the id and the first
  // time.
  const again = await words.add(word('bank', { gloss: '', contextSentence: '', contextCfi: 'cfi' }));
  expect(again).toEqual({ ...first, contextSentence: '', contextCfi: 'cfi' });
  expect((await words.list(100)).map(({ sourceLang }) => sourceLang)).toEqual(['en', 'de']);
  await expect(words.add(word('  '))).rejects.toThrow('词条不能为空');
});

test('the newest words come first, over many pages and a restart; a new one stores little', async () => {
  const { words, device, session } = open();
  // 120 words fill three pages with 50, 50 and 20. Saving w3 again moves it from page 1 to page 3,
  // and the second newest, w120, is then deleted: 119 are left, on pages of 49, 50 and 20.
  for (let i = 1; i <= 120; i++) await words.add(word(`w${i}`));
  await words.add(word('w3'));
  await words.delete((await words.list(2))[1]!);
  const later = open(device.restart()).words;
  const all = await later.list(200);
  expect([all.length, surfaces(all.slice(0, 3)), surfaces(all.slice(-3))]).toEqual([119, 'w3 w119 w118', 'w4 w2 w1']);
  // The two newest pages hold just 70 entries here, so the repository must go on to a third and
  // cut the result at 100.
  expect((await later.list(100)).length).toBe(100);

  const write = vi.spyOn(device.records, 'setAll');
  await words.add(word('new'));
  // Adds up the lengths of all texts in the first write. The limit holds only if a new word writes
  // its own page and index part and not the whole vocabulary.
  const stored = Object.values(write.mock.calls[0]![0]).reduce((sum: number, text) => sum + (text?.length ?? 0), 0);
  expect(stored).toBeLessThan(15_000);
  for (const entry of await words.list(200)) await words.delete(entry);
  expect(await words.list(200)).toEqual([]);
  // Emptied pages and index parts leave no record behind; the head alone remains.
  expect([...device.stored.records.keys()]).toEqual([`vuna.reader.vocab.v1.${session.localScope.userId}.head`]);
});

test('a word that still waits its turn when the account ends is not stored', async () => {
  const { words, session, device } = open();
  // Bound before the spy takes its place, so that the replacement can still do the real write.
  const write = device.records.setAll.bind(device.records);
  vi.spyOn(device.records, 'setAll').mockImplementationOnce((changes) => {
    // The session ends when the first write is about to start. That write still goes through, so
    // `begun` is stored although its caller is refused, while `waiting` gets its turn too late and
    // writes nothing.
    session.dispose();
    return write(changes);
  });
  const saved = await Promise.allSettled([words.add(word('begun')), words.add(word('waiting'))]);
  expect(saved).toMatchObject([{ reason: { code: 40101 } }, { reason: { code: 40101 } }]);
  expect(surfaces(await open(device.restart()).words.list(10))).toBe('begun');
});

test('excerpts are told from words, and counted for each book', async () => {
  const { words } = open();
  await words.add(word('word'));
  for (const [surface, bookId] of [
    ['1.', 'A'],
    ['2.', 'B'],
    ['3.', undefined],
    ['4.', 'A'],
  ] as const) {
    await words.add(word(surface, { bookId, entryType: 'sentence' }));
  }
  // The given type decides before the look of the text: this one has blanks but counts as a word.
  // The excerpt `3.` has no book, so it is among the 4 sentences but in no book's count.
  await words.add(word('a word of several', { bookId: 'A', entryType: 'word' }));
  expect(await words.stats()).toEqual({ total: 6, sentences: 4 });
  expect(await words.sentenceBooks()).toEqual([
    { bookId: 'A', count: 2 },
    { bookId: 'B', count: 1 },
  ]);
  expect(surfaces(await words.excerptsForBook('A'))).toBe('4. 1.');
});

test('a write that fails leaves the list as it was', async () => {
  const { words, device } = open();
  for (let i = 1; i <= 50; i++) await words.add(word(`w${i}`));
  await atEveryStep('fail', async (faults) => {
    const { preferences, records } = device.stored;
    // Every run gets copies of the maps, so what one run writes doesn't change the start of the
    // next.
    const faulty = new FakeDevice(faults, { preferences: new Map(preferences), records: new Map(records) });
    const list = open(faulty).words;
    // Takes a word out of one page and begins another.
    const saved = await list.add(word('w7')).then(
      () => true,
      (error: Error) => error.message !== '本机查词记录保存失败',
    );
    // The repository that met the fault and a new one after a restart must agree. There are 50
    // entries either way, since w7 moves and isn't doubled.
    for (const each of [list, open(faulty.restart()).words]) {
      const found = await each.list(100);
      expect([found.length, found[0]!.surface]).toEqual([50, saved ? 'w7' : 'w50']);
    }
  });
});

test('words tell that a guest has something to lose', async () => {
  const { words, session, device } = open();
  const owner = session.localScope.userId;
  ReadingLearningStore.cachePrefs(device.preferences);
  const entry = await words.add(word('one'));
  // Taking back this mark by hand doesn't hide the stored word. The answer turns false only after
  // the delete, which sets the marks anew from the total.
  ReadingLearningStore.markOwnerHasVocab(owner, false);
  expect(ReadingLearningStore.hasGuestDataSync(owner)).toBe(true);
  await words.delete(entry);
  expect(ReadingLearningStore.hasGuestDataSync(owner)).toBe(false);
});

test('a book on the device has its own excerpts, each text once', async () => {
  const { device, session } = open();
  for (const store of [new LocalExcerptStore(device, session), new LocalExcerptStore(device)]) {
    await store.save('imp_1', word('One.', { bookId: 'x' }));
    await store.save('imp_1', word('Two.'));
    // The gloss 一 replaces the first one, the empty gloss after it changes nothing, and the French
    // save makes an item of its own because the language is part of the identity.
    await store.save('imp_1', word('One.', { gloss: '一' }));
    await store.save('imp_1', word('One.', { gloss: '' }));
    await store.save('imp_1', word('One.', { sourceLang: 'fr' }));
    await store.save('imp_2', word('Three.'));
    const excerpts = await store.list('imp_1');
    expect(excerpts.map(({ id, gloss, bookId }) => [id, gloss, bookId])).toEqual([
      ['local:fr:One.', '义', 'imp_1'],
      ['local:en:One.', '一', 'imp_1'],
      ['local:en:Two.', '义', 'imp_1'],
    ]);
    await store.remove('imp_1', 'local:en:One.');
    // This text was saved under `imp_2`, so nothing goes from `imp_1` and two excerpts remain.
    await store.remove('imp_1', 'local:en:Three.');
    expect((await store.list('imp_1')).length).toBe(2);
  }
  // The text is no valid JSON. `save` reads before it writes, so it fails here instead of putting
  // a new list over the damaged one.
  await device.records.setAll({ 'vuna.excerpts.v2.offline.imp_1': '{' });
  await expect(new LocalExcerptStore(device).save('imp_1', word('One.'))).rejects.toThrow('本机摘录数据无效');
});
