import { afterEach, expect, test, vi } from 'vitest';
import { FakeViewContext } from '../../../app/testing/fake_view_context.ts';
import { Emitter } from '../../../common/async/emitter.ts';
import { AppSettingsController } from '../../../data/settings/app_settings_controller.ts';
import { PromptStore } from '../../../data/settings/prompt_store.ts';
import { ServiceConnection } from '../../../data/testing/service_connection.ts';
import { LocalExcerptStore } from '../../../data/vocab/local_excerpt_store.ts';
import { LocalVocabRepository } from '../../../data/vocab/local_vocab_repository.ts';
import { WordTranslationActivityStore } from '../../../data/vocab/word_translation_activity.ts';
import { DictPackStore } from '../../../dict/dict_pack_store.ts';
import { DictRouter } from '../../../dict/dict_router.ts';
import type { DictService } from '../../../dict/dict_service.ts';
import { testBook } from '../../../engine/book/testing/test_book.ts';
import { TestReader } from '../../../engine/reader/testing/reader_in_tests.ts';
import type { ReaderTapAction } from '../../../engine/settings/reader_options.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { SystemTtsService } from '../../../tts/system_tts_service.ts';
import { ReaderBars } from '../bars/reader_bars.ts';
import { BookDictionary } from '../book_dictionary.ts';
import { OpenReading } from '../open_reading.ts';
import type { PlaceMove } from '../place_keeper.ts';
import { ReadingSituation } from '../reading_situation.ts';
import { settle, TestCardContext, testHit } from '../testing/card_in_tests.ts';
import { CardHost } from './card_host.ts';
import { ReadAloud } from './read_aloud.ts';
import type { WordCardState } from './word_card_state.ts';

setUpSkia();

const rect = { x: 20, y: 400, width: 50, height: 20 };
const word = testHit('word', 'prince', { context: 'The prince came.', rect });
const sentence = testHit('sentence', 'The prince came.');
const dictionary: DictService = {
  lookup: async (text) => ({
    word: text,
    phonetic: undefined,
    translation: '义',
    surfaceForm: undefined,
    examples: [],
  }),
};

let reader: TestReader;
afterEach(() => reader.engine.dispose());

async function setUp(action: ReaderTapAction = 'translate') {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  reader = new TestReader();
  const { session, device } = new ServiceConnection();
  await session.restore();
  const { settings, translateRepository, requests } = new TestCardContext(word);
  await settings.update(settings.settings.copyWith({ singleTapAction: action, doubleTapAction: action }));

  const screen = { owner: { isCurrent: true, check() {} }, toasts: [] as string[] };
  const library = { byId: () => undefined, byBookId: () => undefined };
  const toast = (text: string) => screen.toasts.push(text);
  const reading = new OpenReading(reader.engine, undefined, library, screen.owner, new FakeViewContext(), toast);
  const situation = new ReadingSituation();

  let locale = '';
  const voice = { heard: [] as string[], answer: async () => true };
  const tts = new SystemTtsService(() => ({
    stop: async () => {},
    setLanguage: async (next) => void (locale = next),
    setSpeechRate: async () => {},
    speak: (text) => (voice.heard.push(`${locale} ${text}`), voice.answer()),
  }));

  const openForLanguage = vi.fn(async (lang: string) => (lang === 'ja' ? undefined : dictionary));
  const dictPacks = new DictPackStore({
    files: device.files,
    router: new DictRouter(device.files),
    session,
    repository: { dictPacks: async () => [], downloadBytes: () => Promise.reject(new Error('offline')) },
  });
  const promptStore = new PromptStore(device.preferences);
  const services = {
    readerSettings: settings,
    appSettings: new AppSettingsController(device.preferences),
    vocabRepository: new LocalVocabRepository(session, device),
    excerpts: new LocalExcerptStore(device, session),
    wordActivity: new WordTranslationActivityStore(session, device),
  };
  const needs = {
    ...{ reading, situation, services, translateRepository },
    dictionary: new BookDictionary(reading, {
      dictRouter: { openForLanguage, damaged: new Emitter() },
      dictPacks,
      promptStore,
    }),
    speech: new ReadAloud(reading, situation, tts, settings),
    moves: new Emitter<PlaceMove>(),
    recorder: { recordTranslation: vi.fn(async () => {}) },
    bars: new ReaderBars(situation),
  };
  return { ...needs, host: new CardHost(needs), screen, voice, requests, openForLanguage };
}

test('a tapped word is looked up in the dictionary of its own language, and then counted', async () => {
  const { host, services, recorder, openForLanguage } = await setUp();
  const count = vi.spyOn(services.wordActivity, 'record');
  const ranges = [{ block: 'epubcfi(/6/2!/4/2/1:0)', start: 4, end: 9 }];
  host.onTap(testHit('word', 'merci', { language: 'fr-FR', ranges }));
  const card = host.card!.state as WordCardState;
  expect(card.lookup).toBe('waiting');
  await settle();
  expect([card.lookup, openForLanguage.mock.calls]).toEqual(['found', [['fr']]]);
  expect(count.mock.calls).toEqual([[{ surface: 'merci', sourceLang: 'fr' }]]);
  expect(recorder.recordTranslation.mock.calls).toEqual([[ranges, 'word']]);

  host.onTap(testHit('word', 'こんにちは', { language: undefined }));
  await settle();
  expect(host.card!.state).toMatchObject({ lookup: 'noDictionary', context: { sourceLang: 'ja' } });
});

test.each([
  ['the same word', 'prince', ['prince']],
  ['another word', 'came', ['came', 'prince']],
])('a touch looks its word up ahead and counts nothing; then a card for %s', async (_, touched, asked) => {
  const { host, openForLanguage, dictionary: bound, recorder, requests } = await setUp();
  const lookup = vi.fn(dictionary.lookup);
  openForLanguage.mockResolvedValue({ lookup });
  bound.followText();
  await settle();
  const ranges = [{ block: 'epubcfi(/6/2!/4/2/1:0)', start: 4, end: 9 }];
  host.onWordTouched(testHit('word', touched, { ranges }));
  await settle();
  expect([lookup.mock.calls.flat(), requests, recorder.recordTranslation.mock.calls]).toEqual([[touched], [], []]);

  host.onTap(word);
  await settle();
  expect(lookup.mock.calls.flat()).toEqual(asked);
  expect(host.card!.state).toMatchObject({ entry: { word: 'prince' } });
});

test.each([
  ['merry-go-round', 'merry-go-round', true, ['merry-go-round']],
  ['dark-haired', 'haired', false, ['dark-haired', 'haired']],
])('%s is looked up once, and its part only if it has no entry', async (whole, tapped, isOne, asked) => {
  const { host, openForLanguage, dictionary: bound } = await setUp();
  // As a French dictionary answers for "dit-il".
  const lookup = vi.fn(async (text: string) => dictionary.lookup(text === 'dark-haired' ? 'dark' : text));
  openForLanguage.mockResolvedValue({ lookup });
  bound.followText();
  await settle();
  const joined = { text: whole, context: undefined, language: 'en' };
  expect(await reader.engine.isOneWord!(joined)).toBe(isOne);
  host.onWordTouched(testHit('word', tapped));
  expect(await reader.engine.isOneWord!(joined)).toBe(isOne);
  host.onTap(testHit('word', tapped));
  await settle();
  expect(lookup.mock.calls.flat()).toEqual(asked);
  expect(host.card!.state).toMatchObject({ entry: { word: tapped } });
});

test.each([
  ['with its entry', dictionary, 'found'],
  ['without it when the dictionary is slow', { lookup: () => new Promise<undefined>(() => {}) }, 'waiting'],
])("a word's card is first drawn %s", async (_, service, lookup) => {
  const { host, openForLanguage, dictionary: bound } = await setUp();
  openForLanguage.mockResolvedValue(service);
  bound.followText();
  await settle();
  const drawn = new Promise((resolve) => host.addListener(() => resolve((host.card!.state as WordCardState).lookup)));
  host.onTap(word);
  expect(await drawn).toBe(lookup);
});

test('the same hit keeps its card; another one, or closing, gives the request up', async () => {
  const { host, requests } = await setUp();
  host.onTap(word);
  host.onTap({ ...word });
  host.onTap({ ...word, context: 'The prince left.' });
  expect(requests.map(({ events }) => events.ended)).toEqual([true, false]);
  host.close();
  expect(requests[1]!.events.ended).toBe(true);
});

test.each(['under the translation settings', 'in the background', 'for another reader'])(
  'a tap does nothing %s',
  async (when) => {
    const { host, screen, situation, bars } = await setUp();
    if (when === 'under the translation settings') bars.openPanel('translation');
    situation.inForeground.value = when !== 'in the background';
    screen.owner.isCurrent = when !== 'for another reader';
    host.onTap(word);
    expect(host.card).toBeUndefined();
  },
);

test('a tap without an action closes the card and says nothing', async () => {
  const { host, voice } = await setUp('none');
  host.open(sentence);
  host.onTap(word);
  await settle();
  expect([host.card, voice.heard]).toEqual([undefined, []]);
});

test('a new layout unties the card from its word, another page closes it', async () => {
  const { host, moves } = await setUp();
  host.onTap(word);
  expect(host.card!.anchor).toBe(rect);
  moves.emit({ isElsewhere: false });
  expect(host.card).toMatchObject({ anchor: undefined, state: { disposed: false } });
  moves.emit({ isElsewhere: true });
  expect(host.card).toBeUndefined();
});

test('a speak tap silences the text that is being read, and reads any other', async () => {
  const { host, voice, speech } = await setUp('speak');
  const running = [];
  for (const hit of [sentence, { ...sentence }, sentence, word]) {
    host.onTap(hit);
    await settle();
    running.push(speech.isRunning);
  }
  expect(running).toEqual([true, false, true, true]);
  expect(voice.heard).toEqual(['en-US The prince came.', 'en-US The prince came.', 'en-US prince']);
});

test.each([
  ['is told', false, ['当前设备暂不支持此语言朗读']],
  ['is not told when the app was left meanwhile', true, []],
])('a voice that does not begin %s', async (_, leaves, toasts) => {
  const { host, voice, screen, situation } = await setUp('speak');
  voice.answer = async () => {
    situation.inForeground.value = !leaves;
    return false;
  };
  host.onTap(word);
  await settle();
  expect(screen.toasts).toEqual(toasts);
});

test.each([
  [undefined, undefined, 'en-US Enjoy reading at your own pace.'],
  [undefined, '<p>Il est dans la maison avec les enfants.</p>', 'fr-FR Il est dans la maison avec les enfants.'],
  [testHit('word', 'merci', { language: 'fr', context: 'Say merci.' }), undefined, 'en-US Say merci.'],
  [testHit('word', 'Merci', { language: 'fr', context: '“Merci!”' }), undefined, 'fr-FR “Merci!”'],
  [testHit('sentence', '😀'.repeat(101)), undefined, `en-US ${'😀'.repeat(100)}`],
])('the voice is tried with sample %#', async (lastHit, page, heard) => {
  const { host, voice, bars, speech } = await setUp('none');
  if (page) await reader.open(testBook([page]));
  if (lastHit) host.onTap(lastHit);
  bars.openPanel('translation');
  expect([await host.previewSpeech(), voice.heard]).toEqual([true, [heard]]);
  bars.closePanel();
  expect(speech.isRunning).toBe(false);
});

test('a sample that was stopped while it was looked for is not spoken', async () => {
  const { host, voice, bars, speech } = await setUp();
  bars.openPanel('translation');
  const spoken = host.previewSpeech();
  speech.stop();
  expect([await spoken, voice.heard]).toEqual([false, []]);
});
