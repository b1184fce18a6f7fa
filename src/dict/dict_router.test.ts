import { expect, test, vi } from 'vitest';
import { sha256Hex } from '../common/sha256.ts';
import { FakeDevice } from '../platform/testing/fake_device.ts';
import { atEveryStep } from '../platform/testing/faults.ts';
import type { BuiltInDictionary } from './built_in_dictionary.ts';
import { DictionaryDamagedError } from './dict_damage.ts';
import { DictRouter } from './dict_router.ts';
import { dictionaryFile, type TestRow } from './testing/dictionaries_in_tests.ts';

const word = (translation: string): TestRow[] => [{ word: 'word', translation }];

async function builtIn(rows: readonly TestRow[], columns?: string[]): Promise<BuiltInDictionary> {
  const file = await dictionaryFile(rows, columns && { columns });
  return { sha256: await sha256Hex(file), length: file.length, load: async () => file.slice() };
}

async function meaning(router: DictRouter, lang: string): Promise<string | undefined> {
  return (await (await router.openForLanguage(lang))?.lookup('word'))?.translation;
}

test('a word is found as written, in lower case, and through its base form, which is followed once', async () => {
  const example = { en: 'Run!', zh: '跑！' };
  const rows = [
    { word: 'run', phonetic: 'rʌn', translation: '跑', examples: JSON.stringify([example, { en: 1, zh: '' }, null]) },
    { word: 'running', translation: '跑步（从不显示）', lemma: 'run' },
    { word: 'apple', translation: '苹果' },
    { word: 'Apple' },
    { word: 'self', translation: '自己', lemma: 'self' },
    { word: 'lost', translation: '迷失', lemma: 'gone' },
    { word: 'chain', lemma: 'running' },
    { word: 'bare', lemma: 'Apple' },
    { word: 'café', translation: '咖啡馆', examples: 'no JSON' },
  ];
  const router = new DictRouter(new FakeDevice().files, await builtIn(rows));
  const dictionary = (await router.openForLanguage('en'))!;
  expect(await dictionary.lookup(' Running ')).toEqual({
    word: 'run',
    phonetic: undefined,
    basePhonetic: 'rʌn',
    translation: '跑',
    surfaceForm: 'Running',
    examples: [example],
  });
  const cases = ['RUN', 'Apple', 'apple', 'self', 'lost', 'chain', 'bare', 'cafe\u0301', ' ', "x' OR '1'='1"];
  const found = await Promise.all(cases.map(async (each) => (await dictionary.lookup(each))?.translation));
  expect(found).toEqual([
    '跑',
    undefined,
    '苹果',
    '自己',
    undefined,
    '跑步（从不显示）',
    undefined,
    '咖啡馆',
    undefined,
    undefined,
  ]);
});

const spoken = {
  en: [
    { word: 'go', phonetic: 'ɡoʊ', translation: '去' },
    { word: 'went', phonetic: 'wɛnt', lemma: 'go' },
    { word: 'goeth', lemma: 'go' },
  ],
  fr: [
    { word: 'avoir', phonetic: 'avwaʁ', translation: '有' },
    { word: 'ai', phonetic: 'e', lemma: 'avoir' },
  ],
  es: [
    { word: 'llamar', phonetic: 'ʎaˈmaɾ', translation: '叫' },
    { word: 'llamó', lemma: 'llamar' },
    { word: 'show', phonetic: 'ʃou', translation: '表演' },
    { word: 'shows', lemma: 'show' },
  ],
};

test.each<[keyof typeof spoken, string, string | undefined, string | undefined]>([
  ['en', 'go', 'ɡoʊ', undefined],
  ['en', 'Went', 'wɛnt', 'ɡoʊ'],
  ['en', 'goeth', undefined, 'ɡoʊ'],
  ['en', 'go’s', undefined, 'ɡoʊ'],
  ['fr', 'J’ai', 'ʒe', 'avwaʁ'],
  ['fr', 'avoir-là', undefined, 'avwaʁ'],
  ['es', 'llamó', 'ʎaˈmo', 'ʎaˈmaɾ'],
  ['es', 'shows', undefined, 'ʃou'],
])('in "%s", %s sounds as %s, its base form as %s', async (lang, wanted, phonetic, basePhonetic) => {
  const { files } = new FakeDevice();
  const router = new DictRouter(files, await builtIn(spoken.en));
  if (lang !== 'en') {
    await files.write('support', 'incoming', await dictionaryFile(spoken[lang], { lang }));
    await router.installFromFile(lang, 'incoming');
  }
  const entry = (await (await router.openForLanguage(lang))!.lookup(wanted))!;
  expect([entry.phonetic, entry.basePhonetic]).toEqual([phonetic, basePhonetic]);
});

test('a dictionary may have no examples; languages without a dictionary have none', async () => {
  const dictionary = await builtIn(word('词'), ['word', 'phonetic', 'translation', 'lemma']);
  const router = new DictRouter(new FakeDevice().files, dictionary);
  expect(await (await router.openForLanguage('en'))!.lookup('word')).toMatchObject({ translation: '词', examples: [] });
  expect(await Promise.all(['ja', 'zh', 'es', 'es-ES'].map((lang) => router.openForLanguage(lang)))).toEqual(
    Array.from({ length: 4 }),
  );
  expect(() => router.installedFile('en')).toThrow('不支持的词典语言包');
});

test('a new built-in dictionary takes the place of an equally long one, and of a copy that broke off', async () => {
  const [old, next] = [await builtIn(word('旧')), await builtIn(word('新'))];
  expect(old.length).toBe(next.length);
  await atEveryStep('stop', async (faults) => {
    const device = new FakeDevice();
    expect(await meaning(new DictRouter(device.files, old), 'en')).toBe('旧');
    const load = vi.fn(next.load);
    const onFullDevice = new DictRouter(new FakeDevice(faults, device.stored).files, { ...next, load });
    for (let tap = 0; tap < 2; tap++) expect(await meaning(onFullDevice, 'en')).toBe(faults.steps < 3 ? '旧' : '新');
    expect(load).toHaveBeenCalledOnce();
    expect(await meaning(new DictRouter(device.restart().files, next), 'en')).toBe('新');
  });

  const answers = [async () => new TextEncoder().encode('<!doctype html>'), old.load];
  const load = async () => (answers.shift() ?? next.load)();
  const router = new DictRouter(new FakeDevice().files, { ...next, load });
  await expect(meaning(router, 'en')).rejects.toThrow();
  await expect(meaning(router, 'en')).rejects.toThrow();
  expect(await meaning(router, 'en')).toBe('新');
});

test('the built-in dictionary comes back after its copy was given up for room', async () => {
  const { files } = new FakeDevice();
  const router = new DictRouter(files, await builtIn(word('词')));
  await meaning(router, 'en');
  await router.removeCopy();
  expect(await files.exists('support', 'databases/ecdict-lite.sqlite')).toBe(false);
  expect(await meaning(router, 'en')).toBe('词');
});

test('a pack is checked before it replaces the installed one, which answers until then', async () => {
  const english = await builtIn(word('词'));
  const sound = await dictionaryFile(word('新'), { lang: 'es' });
  const many = Array.from({ length: 400 }, (_, i) => ({ word: `word ${i}`, translation: '词'.repeat(20) }));
  const damaged = await dictionaryFile(many, { lang: 'es' });
  damaged.fill(255, 8192, 12288);
  const refused = {
    'of another language': await dictionaryFile(word('法'), { lang: 'fr' }),
    'without a language': await dictionaryFile(word('无')),
    'without words': await dictionaryFile([], { lang: 'es' }),
    'without a table of words': await dictionaryFile([], { lang: 'es', columns: [] }),
    'no database': new TextEncoder().encode('<html>'),
    damaged,
    'cut off': sound.slice(0, 4096),
  };

  await atEveryStep('stop', async (faults) => {
    const device = new FakeDevice();
    const before = new DictRouter(device.files, english);
    await device.files.write('support', 'incoming', await dictionaryFile(word('旧'), { lang: 'es' }));
    await before.installFromFile('es', 'incoming');
    const open = (await before.openForLanguage('es'))!;
    for (const [what, file] of Object.entries(refused)) {
      await device.files.write('support', 'incoming', file);
      await expect(before.installFromFile('es', 'incoming'), what).rejects.toThrow('词典文件不完整或语言不匹配');
    }
    expect((await open.lookup('word'))!.translation).toBe('旧');
    // Only in English is a word with an accent the same word without it.
    expect(await open.lookup('wórd')).toBeUndefined();

    await device.files.write('support', 'incoming', sound);
    const router = new DictRouter(new FakeDevice(faults, device.stored).files, english);
    await router.installFromFile('es', 'incoming').catch(() => {});
    expect(await meaning(new DictRouter(device.restart().files, english), 'es')).toBe(faults.struck ? '旧' : '新');
  });
});

const manyWords = [
  ...word('词'),
  ...Array.from({ length: 400 }, (_, i) => ({ word: `a ${i}`, translation: '词'.repeat(20) })),
].reverse();

test.each([
  ['cut off', (file: Uint8Array) => file.slice(0, 12288)],
  ['without its head', (file: Uint8Array) => file.fill(0, 0, 100)],
  ['overwritten where only a look-up reads', (file: Uint8Array) => file.fill(255, 16384)],
])('a file %s: the built-in one is copied again, a pack is given up and says so', async (_, damage) => {
  const english = await builtIn(manyWords);
  const { files } = new FakeDevice();
  await meaning(new DictRouter(files, english), 'en');
  const content = await english.load();
  await files.write('support', 'databases/ecdict-lite.sqlite', damage(content));
  await files.write('support', 'dict/es.sqlite', damage(await dictionaryFile(manyWords, { lang: 'es' })));

  const router = new DictRouter(files, english);
  const told: string[] = [];
  router.damaged.listen((lang) => told.push(lang));
  expect(await meaning(router, 'en')).toBe('词');
  await expect(meaning(router, 'es')).rejects.toThrow(DictionaryDamagedError);
  expect([told, await router.openForLanguage('es')]).toEqual([['es'], undefined]);
});
