/*
 * Checks the status line of a book in Chinese and in English, each row giving a few fields and
 * both expected texts.
 */
import { expect, test } from 'vitest';
import { BookSummary } from './book_summary.ts';
import { bookStatusLine } from './catalog_labels.ts';

// The word counts sit at the rounding edges: 99,999 is 9.9999 万 and shows as 10.0, while 123,456
// shows no decimal.
test.each([
  [
    { level: 2, cefr: 'B1', recommendRate: 0.9, wordCount: 5 },
    'B1 · 初阶 · 推荐值 90.0%',
    'B1 · Elementary · 90.0% recommended',
  ],
  [{ level: 3, wordCount: 23_000 }, 'B2 · 中阶 · 2.3 万词', 'B2 · Intermediate · 23000 words'],
  [{ cefr: 'B2', wordCount: 1 }, 'B2 · 1 词', 'B2 · 1 word'],
  [{ wordCount: 99_999 }, '10.0 万词', '99999 words'],
  [{ wordCount: 123_456 }, '12 万词', '123456 words'],
  [{ recommendRate: 0 }, '推荐值 0.0%', '0.0% recommended'],
  [{}, '', ''],
])('the status of %j', (fields, chinese, english) => {
  const book = new BookSummary(fields);
  expect([bookStatusLine(book), bookStatusLine(book, { english: true })]).toEqual([chinese, english]);
});
