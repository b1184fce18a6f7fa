import { expect, test } from 'vitest';
import type { BlockBox, InlineText } from '../box/boxes.ts';
import { Cfi } from '../cfi/cfi.ts';
import { RDocument, type RElement, type RNode, type RText } from '../dom/node_tree.ts';
import { AnnotationMarker } from './annotation_marker.ts';

type Writable<T> = { -readonly [K in keyof T]: T[K] };

/** A document of paragraphs, each of runs of text between elements: ['one'] or ['one', 'in <i>', 'three']. */
function documentOf(...paragraphs: readonly (readonly string[])[]): { document: RDocument; texts: RText[][] } {
  const element = (tag: string, cfiIndex: number, id?: string): Writable<RElement> & { children: RNode[] } => ({
    kind: 'element',
    tag,
    attributes: id ? { id } : {},
    parent: undefined,
    children: [],
    cfiIndex,
  });
  const body = element('body', 4);
  const texts = paragraphs.map((runs, p) => {
    const paragraph = element('p', 2 * (p + 1), `p${p}`);
    paragraph.parent = body;
    body.children.push(paragraph);
    return runs.map((text, r) => {
      // Every second run stands in an element of its own.
      const parent = r % 2 === 0 ? paragraph : element('i', r + 1);
      const node: RText = { kind: 'text', text, parent, cfiIndex: r % 2 === 0 ? r + 1 : 1 };
      parent.children.push(node);
      if (parent !== paragraph) paragraph.children.push(parent);
      return node;
    });
  });
  return { document: new RDocument(body), texts };
}

function run(node: RText, text = node.text, rawStart = 0, rawOffsets?: number[]): InlineText {
  return { kind: 'text', text, node, rawStart, rawOffsets } as unknown as InlineText;
}

const paragraph = (...items: object[]) => ({ kind: 'paragraph', items }) as unknown as BlockBox;

function marksOf(document: RDocument, boxes: readonly BlockBox[], cfis: readonly string[]): object {
  const layout = { sectionIndex: 1, blocks: boxes.map((box, index) => ({ index, box })) };
  const marks = AnnotationMarker.markLayout(
    layout,
    document,
    cfis.map((cfi) => Cfi.tryParse(`epubcfi(${cfi})`)!),
  );
  return Object.fromEntries([...marks].map(([block, ranges]) => [block, ranges.map((r) => [r.start, r.end])]));
}

test('annotations are found in the blocks that show their text', () => {
  const { document, texts } = documentOf(['Hello brave ', 'new', ' world'], ['not shown'], ['Second one']);
  const boxes = [
    paragraph({ kind: 'break' }, run(texts[0]![0]!), run(texts[0]![1]!), run(texts[0]![2]!)),
    paragraph(run(texts[2]![0]!, '1. ', -1), run(texts[2]![0]!)),
  ];
  const marks = (...cfis: string[]) => marksOf(document, boxes, cfis);

  expect(marks('/6/4!/2,/1:3,/1:8')).toEqual({ 0: [[3, 8]] });
  // Over elements and blocks, one of which isn't on the page; a list's number is never marked.
  expect(marks('/6/4!,/2/2/1:1,/6/1:2')).toEqual({ 0: [[13, 21]], 1: [[3, 5]] });
  expect(marks('/6/4!/2,/1:2,/1:6', '/6/4!/2,/1:6,/1:9', '/6/4!/2,/1:4,/1:5')).toEqual({ 0: [[2, 9]] });

  const ignored = [
    '/6/4!/2/1:3', // a point
    '/6/6!/2,/1:3,/1:8', // another section
    '/6/4!/2,/1:8,/1:3',
    '/6/4!/2,/1:3,/1:3',
    '/6/4!/2,/1:3,/1:13', // past the text's end
    '/6/4!,/2/1:3,/2', // ends at an element
    '/6/4!/2[other],/1:3,/1:8',
    '/6/4!/8,/1:3,/1:8',
  ];
  expect(marks(...ignored)).toEqual({});
  expect(marks('/6/4!/2[p0],/1:3,/1:8')).toEqual({ 0: [[3, 8]] });
});

test('collapsed white space belongs to the character that shows it', () => {
  const { document, texts } = documentOf(['a    bc']);
  const box = paragraph(run(texts[0]![0]!, 'a bc', 0, [0, 1, 5, 6, 7]));
  expect(marksOf(document, [box], ['/6/4!/2,/1:3,/1:6'])).toEqual({ 0: [[1, 3]] });
  expect(marksOf(document, [box], ['/6/4!/2,/1:0,/1:1'])).toEqual({ 0: [[0, 1]] });
});
