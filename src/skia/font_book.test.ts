import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { sum } from '../common/sum.ts';
import { FontBook } from './font_book.ts';
import type { FontFile } from './font_files.ts';
import { dropFonts, setUpSkia } from './testing/skia_in_tests.ts';

setUpSkia();

const makeBook = () => new FontBook(async (file) => readFileSync(`assets/fonts/${file}`));

test('the next library gets the fonts that texts were set in last, and no more than a book needs', async () => {
  const [fonts, next] = [makeBook(), makeBook()];
  const { files } = fonts.planLabel('ไทย');
  await fonts.load(files);
  fonts.planLabel('한국');
  expect(new Set(fonts.lastUsed)).toEqual(files);
  for (const file of fonts.lastUsed) await next.loadAhead(file);
  // Even if no book needs them before the one after that.
  expect(next.lastUsed).toEqual(fonts.lastUsed);
  expect(next.missingOf(next.planLabel('ไทย'))).toEqual([]);

  const sizeOf = (all: Iterable<FontFile>) => sum(Array.from(all, ({ bytes }) => bytes));
  const languages = ['zh', 'ja'].flatMap((language) =>
    ['serif', 'sans-serif'].map((name) => fonts.planLabel('国國㐀㗎𠀀𠮷한😀♞', language, [name])),
  );
  for (const plan of languages) await fonts.load(plan.files);
  expect(sizeOf(new Set(languages.flatMap((plan) => [...plan.files])))).toBeGreaterThan(7e6);
  expect(sizeOf(fonts.lastUsed)).toBeLessThan(6.3e6);
  dropFonts(fonts);
  dropFonts(next);
});
