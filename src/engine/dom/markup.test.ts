import { expect, test } from 'vitest';
import { parseMarkup, plainText } from './markup.ts';
import { childAt, descendants, type RElement, type RNode } from './node_tree.ts';
import { decodeText } from './text_decoding.ts';
import { maxNesting } from './tree_builder.ts';

/** Elements by tag, texts in quotes, each with its step. */
function print(node: RNode): string {
  if (node.kind === 'text') return `${node.cfiIndex}"${node.text}"`;
  return `${node.cfiIndex}${node.tag}(${node.children.map(print).join(' ')})`;
}

const body = (markup: string) => {
  const html = parseMarkup(markup);
  return print(html.children.find((child) => child.kind === 'element' && child.tag === 'body') ?? html);
};

test('positions count elements even and what lies between them odd, comments and marked sections aside', () => {
  expect(body('<html><head/><body>a<!-- - --><![CDATA[<b>]]><h:I/><i/> &eacute;&#33;</body></html>')).toBe(
    '4body(1"a<b>" 2i() 4i() 5" é!")',
  );
});

test.each([
  [
    'unclosed paragraphs and wrong nesting',
    '<html><head/><body><p>a<b>b<i>c</b>d</i><p>e</body></html>',
    '4body(2p(1"a" 2b(1"b" 2i(1"c")) 4i(1"d")) 4p(1"e"))',
  ],
  [
    'short forms stay closed',
    '<html><head><title/></head><body><a id="x"/><p>a & b<br/>c</body></html>',
    '4body(2a() 4p(1"a & b" 2br() 3"c"))',
  ],
  ['marked sections stay text', '<html><head/><body>a & <![CDATA[<i>]]></html>', '4body(1"a & <i>")'],
  [
    'the declarations of a document type are no text',
    '<?xml version="1.0"?><!DOCTYPE html [<!ENTITY a "b">\n<!ENTITY c "d"> ]><html><head/><body><p>a & b</body></html>',
    '4body(2p(1"a & b"))',
  ],
  ['no markup at all', 'just text', '4body(1"just text")'],
])('broken XML is read as HTML: %s', (_, markup, expected) => {
  expect(body(markup)).toBe(expected);
});

test('declared entities expand as text, within a limit; external ones never do', () => {
  const chapter = (entities: string, text: string) => `<!DOCTYPE html [${entities}]><html><body>${text}</body></html>`;
  expect(body(chapter('<!ENTITY a "<b>&b;&#33;"><!ENTITY b \'two\'>', '&a;&b;'))).toBe('2body(1"<b>two!two")');

  const bomb = Array.from({ length: 9 }, (_, i) => `<!ENTITY l${i + 1} "${`&l${i};`.repeat(10)}">`).join('');
  const laughs = chapter(`<!ENTITY l0 "${'lol'.repeat(9)}">${bomb}`, 'x &l9;');
  expect(plainText(parseMarkup(laughs)).length).toBeLessThan(2000);
  expect(body(chapter('<!ENTITY a SYSTEM "file:///etc/passwd">', 'x&a;y'))).toContain('x&a;y');
});

test('what is nested too deeply stays readable, in XML and in HTML', () => {
  const xml = parseMarkup(`${'<div>'.repeat(5000)}a<b/>c${'</div>'.repeat(5000)}`);
  const html = parseMarkup(`<body>${'<div>'.repeat(400)}a<b/>c`);
  for (const root of [xml, html]) {
    expect(plainText(root)).toBe('ac');
    let deepest = 0;
    for (const node of descendants(root)) deepest = Math.max(deepest, depthOf(node));
    expect(deepest).toBe(maxNesting);
  }
});

test('of tags that are never closed, the paragraphs stay', () => {
  const paragraph = '<div class="p"><i>one <b>two</i><br/><img src="a.png"/></b>\n';
  const root = parseMarkup(`<html><head><title>No</title></head><body>${paragraph.repeat(1000)}</html>`);
  const text = root.children.at(-1)!;
  expect(text.kind === 'element' && text.children.length).toBe(1000);
  expect(text.kind === 'element' && print(text.children[7]!)).toBe('16p(1"one two" 2br() 4img() 5"\n")');
});

test.each([
  ['tags never closed', '<div>'.repeat(200_000)],
  [
    'formatting repeated in each paragraph',
    Array.from({ length: 1000 }, (_, i) => `<b id=${i}>`).join('') + '<p>x'.repeat(50_000),
  ],
  ['a name without end', `<${'a'.repeat(500_000)}`],
  ['endless quotes', '<a b="'.repeat(200_000)],
  ['endless marked sections', '<![CDATA['.repeat(200_000)],
])(
  'hostile markup ends soon: %s',
  (_, markup) => {
    try {
      parseMarkup(markup);
    } catch (error) {
      expect(error).toBeInstanceOf(Error);
    }
  },
  10_000,
);

test('a step finds its child, wherever texts are missing between elements', () => {
  const root = parseMarkup('<r><a/>t<b/><c/></r>');
  expect([1, 2, 3, 4, 5, 6, 8].map((step) => childAt(root, step)).map((node) => node && print(node))).toEqual([
    undefined,
    '2a()',
    '3"t"',
    '4b()',
    undefined,
    '6c()',
    undefined,
  ]);
});

test.each([
  ['its mark', [0xfe, 0xff, 0, 0x61], 'a'],
  ['its declaration', [...new TextEncoder().encode('<? encoding="gb2312"?>'), 0xc4, 0xe3], '<? encoding="gb2312"?>你'],
  ['UTF-8', [0xc3, 0xa9], 'é'],
  ['the Western one', [0xe9, 0x20], 'é '],
  ['the Western one, with accents in pairs', [0x63, 0x72, 0xe9, 0xe9], 'créé'],
  [
    'the Chinese one, against its declaration',
    [...new TextEncoder().encode('<? encoding="utf-8"?>'), 0xc4, 0xe3, 0xba, 0xc3],
    '<? encoding="utf-8"?>你好',
  ],
])("a file's characters follow %s", (_, bytes, text) => {
  expect(decodeText(Uint8Array.from(bytes))).toBe(text);
});

function depthOf(node: RNode): number {
  let depth = 1;
  for (let parent: RElement | undefined = node.parent; parent; parent = parent.parent) depth++;
  return node.kind === 'text' ? depth - 1 : depth;
}
