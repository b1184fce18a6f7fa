/*
 * Checks that places in a section's tree survive the way into CFI text and into leaf positions,
 * and back. Small books of one section pin the exact strings and what a stale path falls back to;
 * the sample books, where there is a corpus, get round trips. CfiMapper serves the tree side,
 * positionInDoc and pointInLeaf the text side, and nodes are compared by identity, so both ends
 * must come from one model.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { corpus, corpusBook } from '../../../tools/corpus.ts';
import { BookDocument } from '../book/book_document.ts';
import { testBook } from '../book/testing/test_book.ts';
import { descendants, type RElement, type RNode } from '../dom/node_tree.ts';
import { Cfi } from './cfi.ts';
import { CfiMapper } from './cfi_mapper.ts';
import { pointInLeaf, positionInDoc } from './position_in_doc.ts';

function sectionOf(body: string) {
  const model = BookDocument.open(testBook([body])).section(0);
  return { model, mapper: new CfiMapper(model.document, 0) };
}

const textsIn = (element: RElement) => [...descendants(element)].filter((node) => node.kind === 'text');
const textOf = (node: RNode) => (node.kind === 'text' ? node.text : node.tag);

test('makes points and ranges, and refuses text of another section', () => {
  const { model, mapper } = sectionOf('<p id="a">One <b>two</b> three</p><p>Four</p>');
  const body = model.document.byId('a')!.parent!;
  const [one, two, three, four] = textsIn(body);
  // The offset is clamped to the three letters of "two", so 99 becomes 3.
  expect(mapper.fromPoint(two!, 99)).toBe('epubcfi(/6/2!/4/2/2/1:3)');
  expect(mapper.fromRange(one!, 1, three!, 2)).toBe('epubcfi(/6/2!/4/2,/1:1,/3:2)');
  // Both paths are equal here, yet the last step is never shared: each end has to keep its own
  // offset.
  expect(mapper.fromRange(one!, 1, one!, 3)).toBe('epubcfi(/6/2!/4/2,/1:1,/1:3)');
  expect(mapper.fromRange(two!, 1, four!, 0)).toBe('epubcfi(/6/2!/4,/2/2/1:1,/4/1:0)');
  // The climb from a foreign node ends at another root, which is the only sign that the node
  // doesn't belong here.
  expect(() => sectionOf('<p>Other</p>').mapper.fromPoint(one!, 0)).toThrow(RangeError);
});

// A known id replaces all steps up to it, so "/4/8[a]" still leads to the first paragraph; an
// unknown one leaves the numbers to decide. A number too high takes the last child before it: a
// text then gives its end, as "/9" gives 6 in " three", while an element is entered further, as
// "/99" is.
test.each([
  ['/4/2/1:2', 'One ', 2],
  ['/4/2/1:99', 'One ', 4],
  ['/4/8[a]/2/1:1', 'two', 1],
  ['/4/2[gone]/2/1:1', 'two', 1],
  ['/4/2/9:1', ' three', 6],
  ['/4/99/1:1', 'Four', 1],
  ['/4/4', 'p', 0],
  ['', 'html', 0],
])('finds "%s"', (path, text, offset) => {
  const { mapper } = sectionOf('<p id="a">One <b>two</b> three</p><p>Four</p>');
  const found = mapper.resolve(Cfi.tryParse(`/6/2!${path}`)!);
  expect([textOf(found.node), found.offset]).toEqual([text, offset]);
});

// Each pair is a leaf and an offset in its text. The empty "b" gets 3, the end of "A b", and the
// last "div" gets leaf 1 where only leaf 0 exists. The "hr" lies below the same "div" as the bare
// "C", which must not count as being inside that paragraph.
test.each([
  ['text after dropped white space', '<p>\n  A   b</p><p><i id="x">\n c</i></p>', [1, 0]],
  ['the paragraph itself', '<p>A</p><p id="x">B</p>', [1, 0]],
  ['an element in a paragraph', '<p>A <b id="x"/>b</p>', [0, 3]],
  ['an element between paragraphs', '<p>A</p><a id="x"/><p>B</p>', [1, 0]],
  ['a container', '<p>A</p><div id="x"><p>B</p></div>', [1, 0]],
  ['an element beside bare text', '<div>A<p>B</p><hr id="x"/>C</div>', [2, 0]],
  ['after the last paragraph', '<p>A</p><div id="x"/>', [1, 0]],
  ['a table cell', '<table><tr><td>A</td><td id="x">B</td></tr></table>', [1, 0]],
])('places %s', (_, body, position) => {
  const { model } = sectionOf(body);
  const element = model.document.byId('x')!;
  const text = element.tag === 'i' ? element.children[0]! : element;
  const { leaf, offset } = positionInDoc(model, text, 0);
  expect([leaf, offset]).toEqual(position);
});

test('generated text has the place of the text beside it; after the last text it has the end', () => {
  const style = '<style>b::before, div::before { content: "*" }</style>';
  const { model } = sectionOf(`${style}<p><b>A</b> <q>c</q></p><div/>\n`);
  const [paragraph, ornament] = model.text.leaves;
  // The star at 0 has no real run before it, so the point moves to the start of "A"; the closing
  // quote falls back to the end of "c".
  const start = pointInLeaf(paragraph!, 0);
  const end = pointInLeaf(paragraph!, paragraph!.text.length, 'end');
  expect([paragraph!.text, textOf(start.node), start.offset, textOf(end.node), end.offset]).toEqual([
    '*A “c”',
    'A',
    0,
    'c',
    1,
  ]);
  const { node, offset } = pointInLeaf(ornament!, 0);
  expect(positionInDoc(model, node, offset)).toEqual({ leaf: 2, offset: 0 });
});

test.skipIf(!corpus)('every place in the sample books comes back from its position', () => {
  const samples = readdirSync(join(corpus!, 'samples')).map((name) => join('samples', name));
  const wrong: string[] = [];
  for (const name of [...samples, 'books/war-and-peace.epub']) {
    const book = BookDocument.open(corpusBook(name));
    for (const { index } of book.info.spine) {
      const model = book.section(index);
      const mapper = new CfiMapper(model.document, index);
      // Up to 999 texts are all tried; 500,000 give a step of 501, so about a thousand are.
      const texts = textsIn(model.document.root);
      // Formulas make half a million texts of some chapters: there, one in a few stands for its neighbours.
      for (let i = 0; i < texts.length; i += 1 + Math.floor(texts.length / 1000)) {
        const node = texts[i]!;
        for (const offset of [0, node.text.length >> 1, node.text.length]) {
          const cfi = mapper.fromPoint(node, offset);
          const found = mapper.resolve(Cfi.tryParse(cfi)!);
          if (found.node !== node || found.offset !== offset) wrong.push(`${name} ${cfi}`);
        }
      }
      for (const leaf of model.text.leaves) {
        leaf.runs.forEach((run, i) => {
          // Generated text moves to a neighbour in pointInLeaf and can't come back to its own
          // offset.
          if (run.rawStart < 0) return;
          // The middle lies inside the run, so no neighbour can claim it: five letters from 10 on
          // give 12.
          const offset = leaf.runStarts[i]! + (run.text.length >> 1);
          const point = pointInLeaf(leaf, offset);
          const back = positionInDoc(model, point.node, point.offset);
          const isSame = back.leaf === leaf.index && back.offset === offset;
          if (!isSame) wrong.push(`${name} ${index} ${leaf.index}:${offset}`);
        });
      }
    }
  }
  expect(wrong).toEqual([]);
});
