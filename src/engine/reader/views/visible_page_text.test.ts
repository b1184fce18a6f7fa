import { expect, test } from 'vitest';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { testBook } from '../../book/testing/test_book.ts';
import { TestReader } from '../testing/reader_in_tests.ts';
import { visiblePageText } from './visible_page_text.ts';

setUpSkia();

test('screen readers hear each paragraph and cell; an empty cell says nothing', async () => {
  const reader = new TestReader();
  const table = '<table><tr><td></td><td>Left</td></tr><tr><td>Low</td><td> </td></tr></table>';
  await reader.open(testBook([`<p>Before</p>${table}<p>After</p>`]));
  expect(visiblePageText(reader.engine).map(({ text }) => text)).toEqual(['Before', 'Left', 'Low', 'After']);
  reader.engine.dispose();
});
