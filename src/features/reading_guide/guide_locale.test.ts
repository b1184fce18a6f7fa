import { expect, test } from 'vitest';
import type { GuideItem } from '../../data/reading_guide/guide_item.ts';
import { guideLanguagesMatch, localizedDescription, localizedTitle } from './guide_locale.ts';

function work(language: string, originalLanguage: string, texts: Record<string, string>): GuideItem {
  const records = Object.entries(texts).map(
    ([tag, text]) => [tag, { title: text, guide: text, difficulty_note: '' }] as const,
  );
  return { title: 'Own', language, originalLanguage, localizations: new Map(records) } as unknown as GuideItem;
}

test.each([
  ['en-GB', 'en', true],
  ['ZH', 'zh-Hans-HK', true],
  ['zh-MO', 'zh-Hant', true],
  ['zh-TW', 'zh-Hans', false],
  ['', '', false],
])('%j and %j match: %s', (a, b, match) => {
  expect(guideLanguagesMatch(a, b)).toBe(match);
});

test.each([
  ['the reader’s own', work('fr', 'fr', { en: 'English', 'zh-hans': '中文' }), 'en-US', 'English'],
  ['the Chinese in its place', work('fr', 'fr', { en: '', 'zh-hans': '中文' }), 'en', '中文'],
  ['none where it is the same', work('fr', 'fr', { en: 'Own', 'zh-hans': '中文' }), 'en', ''],
  ['none for a text in the reader’s language', work('en', 'fr', { en: 'English' }), 'en', ''],
  ['none for a translation from it', work('en', 'zh', { 'zh-hans': '中文' }), 'zh-Hans', ''],
  ['no second Chinese one', work('zh', 'zh', { 'zh-hans': '中文' }), 'en', ''],
])('the other title is %s', (_, item, locale, title) => {
  expect(localizedTitle(item, locale)).toBe(title);
});

test('the guide text falls back to English, then to Chinese', () => {
  expect(localizedDescription(work('fr', 'fr', { 'zh-hans': '中文', en: 'English' }), 'de')).toBe('English');
  expect(localizedDescription(work('fr', 'fr', { 'zh-hans': '中文' }), 'en')).toBe('中文');
});
