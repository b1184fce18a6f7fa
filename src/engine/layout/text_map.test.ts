/*
 * Builds text maps from small books and checks that their offset conversions undo each other.
 * mapOf opens a one-section book, runs each text item through transformText and lays the results
 * end to end as spans, which the tests then query in block, paragraph and raw offsets. The last
 * cases test capitals by themselves, without a map.
 */
import { expect, test } from 'vitest';
import { BookDocument } from '../book/book_document.ts';
import { testBook } from '../book/testing/test_book.ts';
import type { InlineText } from '../box/boxes.ts';
import { TextMap, type TextMapSpan } from './text_map.ts';
import { transformText } from './text_transform.ts';

/** The runs of a paragraph after an indent, as the layout would note them. */
function mapOf(html: string): TextMap {
  const box = BookDocument.open(testBook([html])).section(0).boxes[0]!;
  if (box.kind !== 'paragraph') throw new Error('No paragraph.');
  const spans: TextMapSpan[] = [{ start: 0, length: 1, item: undefined }];
  let before = '';
  for (const item of box.items) {
    // Spans must join without gaps, so each starts where the last one ends; the indent guarantees
    // that there is a last one.
    const start = spans.at(-1)!.start + spans.at(-1)!.length;
    if (item.kind !== 'text') spans.push({ start, length: 1, item: undefined });
    else {
      const { text, offsets } = transformText(item.text, item.style.transform, before);
      spans.push({ start, length: text.length, item, runOffsets: offsets });
      before = item.text;
    }
  }
  return new TextMap(spans);
}

test.each([
  ['<p>Plain <b>bold</b><br/>and more</p>'],
  ['<p>White \n   space &amp; <i>  collapsed </i> text</p>'],
  ['<p style="text-transform:uppercase">Große Straße <b>weiß</b></p>'],
])('every character of %s is found again from each side', (html) => {
  const map = mapOf(html);
  // The loop counts characters of the source, since a capital "SS" has two paragraph offsets for
  // one "ß". In "Große" the "e" is at 4 in the block and, after indent and "SS", at 6 in the
  // paragraph, and it must come back as 4.
  for (let offset = 0; offset < map.sourceLength; offset++) {
    const inParagraph = map.blockToPara(offset);
    expect(map.paraToBlock(inParagraph)).toBe(offset);
    const { node, offset: raw } = map.paraToRaw(inParagraph)!;
    expect(map.paraFromRaw(node, raw)).toBe(inParagraph);
    // Spans ascend without gaps, so the first one that ends past the offset is the one that holds
    // it.
    const run = map.spans.find(({ start, length }) => inParagraph < start + length)!.item!;
    expect(node).toBe(run.node);
  }
  expect(map.paraToBlock(0)).toBeUndefined();
  expect(map.paraToBlock(map.length)).toBe(map.sourceLength);
});

test('raw text that shows nowhere leads to what follows it, or to the end', () => {
  const map = mapOf('<p>a  <b>b</b> c</p>');
  const { node } = map.paraToRaw(1)!;
  expect(map.paraFromRaw(node, 2)).toBe(2);
  // Nodes are compared by identity, so a copy with equal text counts as a node that the paragraph
  // doesn't show.
  expect(map.paraFromRaw({ ...node }, 0)).toBe(map.length);
});

test('a list marker stands before its text', () => {
  const node = { kind: 'text', text: 'First', cfiIndex: 1 } as InlineText['node'];
  const marker = { kind: 'text', text: '1. ', node, rawStart: -1 } as unknown as InlineText;
  // A negative rawStart marks the run as a marker: offset 2 inside "1. " gives the start of the
  // node's text, not a place within it.
  const map = new TextMap([{ start: 0, length: 3, item: marker }]);
  expect(map.paraToRaw(2)).toEqual({ node, offset: 0 });
  expect(TextMap.empty.blockToPara(5)).toBe(0);
});

// Only the last two units of the text before are looked at: "don'" leaves "n'", enough to see that
// the "t" goes on a word. An apostrophe with no letter before it, as in "'tis", doesn't hold back
// the capital.
test.each([
  ["don't école über o’neill", '', "Don't École Über O’neill"],
  ["'tis (so) 3rd", '', "'Tis (So) 3rd"],
  ['rop cap', 'D', 'rop Cap'],
  ['t go', "don'", 't Go'],
])('capitalised, %s after "%s" is %s', (text, before, expected) => {
  expect(transformText(text, 'capitalize', before).text).toBe(expected);
});
