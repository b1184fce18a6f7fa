import { expect, test } from 'vitest';
import { ServiceConnection } from '../../src/data/testing/service_connection.ts';
import { HttpTranslateRepository } from '../../src/data/translate/translate_repository.ts';

async function last<T>(events: AsyncIterable<T>): Promise<T | undefined> {
  let newest: T | undefined;
  for await (const event of events) newest = event;
  return newest;
}

function connect(): HttpTranslateRepository {
  const { session, client } = new ServiceConnection();
  return new HttpTranslateRepository(session, client);
}

test.each([
  ['word', 'en', 'zh', 'girls', '女孩'],
  ['word', 'en', 'zh', 'Anne', '安'],
  ['word', 'en', 'zh', 'Kellynch', 'Kellynch'],
  ['word', 'es', 'zh', 'que', '（引导从句）'],
  ['word', 'fr', 'zh', 'au', '在'],
  ['word', 'de', 'zh', 'Frachtwagen', '货物+汽车'],
  ['sentence', 'en', 'zh', '“The girls,” says Anne, “hate Kellynch.”', '逐词：“女孩,” 说 安, “恨 Kellynch.”'],
  ['sentence', 'fr', 'zh', 'L’homme chante dans sa maison.', '逐词：男人 唱 在……里 他的 房子.'],
  ['sentence', 'en', 'zh', 'The', '逐词：The'],
  ['sentence', 'ja', 'zh', '猫がいる。', '示例译文：“猫がいる。”'],
  ['word', 'en', 'en', 'girls', 'Sample translation: “girls”'],
] as const)('the %s in %s is told in %s: %s', async (granularity, sourceLang, targetLang, text, expected) => {
  const request = { granularity, sourceLang, targetLang, text, contextPrev: '' };
  expect(await last(connect().translate(request))).toMatchObject({ kind: 'done', text: expected });
});

test('an analysis has the base form, part of speech and meanings of each word', async () => {
  const request = { text: 'Girls hate Kellynch.', sourceLang: 'en', targetLang: 'zh' };
  expect(await last(connect().analyze(request))).toMatchObject({
    kind: 'analyzed',
    tokens: [
      { surface: 'Girls', lemma: 'girl', pos: 'n.', gloss: expect.stringContaining('女孩') },
      { surface: 'hate', lemma: 'hate', pos: 'v.', gloss: expect.stringContaining('恨') },
      { surface: 'Kellynch', lemma: 'Kellynch', pos: '', gloss: '' },
    ],
  });
});
