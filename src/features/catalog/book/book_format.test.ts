/*
 * Checks the book page's formatters at the edges where unit, rounding or fallback changes, with
 * the Chinese text expected before the English.
 */
import { expect, test } from 'vitest';
import { BookSummary } from '../../../data/catalog/book_summary.ts';
import { formatFileSize, formatLevelLine, formatReadingHours } from './book_format.ts';

test.each([
  [0, '', ''],
  [59, '约 59 分钟', 'About 59 min'],
  [60, '约 1 小时', 'About 1 h'],
  [87, '约 1.5 小时', 'About 1.5 h'],
  [599, '约 10 小时', 'About 10 h'],
  [630, '约 11 小时', 'About 11 h'],
])('%i minutes of reading', (minutes, ...texts) => {
  expect([formatReadingHours(minutes, false), formatReadingHours(minutes, true)]).toEqual(texts);
});

// A label from the service beats the level's own name, and English keeps just the trimmed CEFR
// code.
test.each([
  [{ cefr: ' B1 ', level: 2 }, 'B1 · 初阶', 'B1'],
  [{ cefr: 'B1', level: 2, levelLabel: '基础' }, 'B1 · 基础', 'B1'],
  [{ level: 3 }, '中阶', ''],
  [{}, '', ''],
])('the level of %o', (fields, ...texts) => {
  expect([false, true].map((english) => formatLevelLine(new BookSummary(fields), english))).toEqual(texts);
});

test('sizes of files', () => {
  // One byte short of a megabyte still reads as 1024.0 KB.
  const texts = ['—', '1023 B', '1.0 KB', '1024.0 KB', '1.0 MB'];
  expect([0, 1023, 1024, 1_048_575, 1_048_576].map(formatFileSize)).toEqual(texts);
});
