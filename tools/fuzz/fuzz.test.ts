import { expect, test } from 'vitest';
import { testBook } from '../../src/engine/book/testing/test_book.ts';
import { mutate, seededRandom } from './mutate.ts';
import { readWholeBook } from './read_whole_book.ts';

const book = testBook(
  [
    `<h1 id="a">One</h1><style>p { margin: 1em } @media screen { i::before { content: "x" } }</style>
      <p>The <i>first</i> part.<br/>It &amp; ends.</p>`,
    `<table><tr><td colspan="2">The cell</td></tr><tr><td rowspan="2">A</td><td>B</td></tr></table>
      <ol start="3"><li>The item<ul><li/></ul></li></ol>`,
    `<p><ruby>漢<rt>かん</rt></ruby>字。</p><pre>a\n  b</pre>
      <svg xmlns="http://www.w3.org/2000/svg"><text>The picture</text></svg>`,
  ],
  [
    ['One', '0.xhtml#a'],
    ['Two', '1.xhtml'],
    ['Three', '2.xhtml'],
  ],
);

test('a broken book is read as far as it goes, or refused with its reason', () => {
  const results = { read: 0, refused: 0 };
  for (let seed = 1; seed <= 100; seed++) {
    try {
      const { result, longestStep } = readWholeBook(mutate(book, seededRandom(seed)));
      results[result]++;
      expect(longestStep.seconds, longestStep.name).toBeLessThan(5);
    } catch (error) {
      throw new Error(`seed ${seed}`, { cause: error });
    }
  }
  expect(results.read).toBeGreaterThan(50);
});
