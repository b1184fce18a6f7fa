import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { corpus } from '../../tools/corpus.ts';
import { FontPlan } from './font_plan.ts';

function plan(text: string, language: string, names = ['serif']): FontPlan {
  const characters = new Set(Array.from(text, (each) => each.codePointAt(0)!));
  return new FontPlan(characters, [{ names, bold: false, italic: false }], language, () => false);
}
const filesOf = (each: FontPlan) => [...each.files].map((file) => file.file);

test.each([
  ['Plain English', 'en', ['Georgia'], ['noto_serif_400.woff2']],
  ['Привет, Ελλάδα', 'en', ['serif'], ['noto_serif_400.woff2']],
  ['中文', 'zh-Hans', ['serif'], ['noto_serif_sc_400.woff2']],
  ['中文', 'zh-Hans', ['Roboto'], ['noto_sans_sc_400.woff2']],
  ['繁體', 'zh-Hant', ['serif'], ['noto_serif_sc_400.woff2', 'noto_serif_sc_traditional_400.woff2']],
  ['漢字', 'ja', ['serif'], ['noto_serif_jp_400.woff2']],
  ['漢字かな', 'en', ['serif'], ['noto_serif_jp_400.woff2']],
  ['①到⑳、⑶、⒈、ⓐ', 'zh', ['serif'], ['noto_serif_sc_400.woff2']],
  ['⑳、⑶、⒈、ⓐは', 'ja', ['serif'], ['noto_serif_jp_400.woff2']],
  ['Step ①', 'en', ['serif'], ['dejavu_sans_400.woff2', 'noto_serif_400.woff2']],
  ['한국어', 'ko', ['serif'], ['noto_sans_kr_400.woff2']],
  ['سلام', 'ar', ['serif'], ['noto_naskh_arabic_400.woff2']],
  ['שלום', 'he', ['serif'], ['frank_ruhl_libre_400.woff2']],
  ['code', 'en', ['Menlo'], ['dejavu_sans_mono_400.woff2']],
  ['Text', 'en', ['Charis'], ['charis_sil_400.woff2']],
])('%s in %s set in %s needs %s', (text, language, names, files) => {
  expect(filesOf(plan(text, language, names)).toSorted()).toEqual(files);
});

test('Chinese families come first in Chinese text and after the Latin ones elsewhere', () => {
  const mixed = plan('“中文” and English', 'zh');
  expect(mixed.familiesFor(['serif'], true)).toEqual(['Noto Serif SC', 'Noto Serif']);
  expect(mixed.familiesFor(['serif'], false)).toEqual(['Noto Serif', 'Noto Serif SC']);
});

test.skipIf(!corpus)('a long Chinese novel needs at most 6 MB of fonts', () => {
  const text = readFileSync(`${corpus}/books/hongloumeng.zh.txt`, 'utf8');
  const bytes = [...plan(`${text}English, too`, 'zh').files].reduce((sum, file) => sum + file.bytes, 0);
  expect(bytes).toBeLessThan(6e6);
});
