import { createHash } from 'node:crypto';
import { strToU8 } from 'fflate';
import { expect, test } from 'vitest';
import { corpus, corpusBook } from '../../../tools/corpus.ts';
import { printBoxes } from '../box/print_boxes.ts';
import { BookDocument } from './book_document.ts';
import { isWholeFont } from './font_file.ts';
import { epubOf, packageOf } from './testing/test_epub.ts';
import { readZipDirectory } from './zip_archive.ts';

const page = (body: string, title = '') => `<html><head><title>${title}</title></head><body>${body}</body></html>`;
const contents = (book: BookDocument) =>
  book.info.toc.map(({ id, label, href, depth }) => `${id}${'>'.repeat(depth)} ${label} → ${href}`);

test('tells what the package says of the book', () => {
  const metadata = `<dc:title> </dc:title><dc:title>A\n tale</dc:title><dc:title>B</dc:title>
    <dc:creator>C</dc:creator><dc:creator>D</dc:creator><dc:language/><dc:language>fr</dc:language>
    <meta property="rendition:layout" refines="#a">pre-paginated</meta>
    <meta property="rendition:layout">reflowable</meta>`;
  const spine = `<itemref idref="a.html" linear="no"/><itemref idref=" b.html "/><itemref idref="b.html"/>
    <itemref idref="lost"/>`;
  const opf = packageOf(['a.html', 'b.html'], { metadata, spine });
  const { info } = BookDocument.open(epubOf({ 'book.opf': opf, 'a.html': page('a'), 'b.html': page('bb') }));
  expect(info).toMatchObject({ title: 'A tale', creator: 'C', language: 'fr', rtl: false, prePaginated: false });
  expect(info.spine).toEqual([
    { index: 0, idref: 'a.html', href: 'a.html', linear: false, size: page('a').length },
    { index: 1, idref: 'b.html', href: 'b.html', linear: true, size: page('bb').length },
    { index: 2, idref: 'b.html', href: 'b.html', linear: true, size: page('bb').length },
    { index: 3, idref: 'lost', href: '', linear: true, size: 0 },
  ]);
  const arabic = packageOf(['a.html'], { metadata: '<dc:title dir="rtl">a!</dc:title><dc:creator>b</dc:creator>' });
  expect(BookDocument.open(epubOf({ 'book.opf': arabic })).info).toMatchObject({
    title: '\u2067a!\u2069',
    creator: 'b',
  });
  const allAside = packageOf(['a.html'], { spine: '<itemref idref="a.html" linear="no"/>' });
  expect(BookDocument.open(epubOf({ 'book.opf': allAside })).info.spine[0]!.linear).toBe(true);
});

test('contents come from the navigation document, else the older kind, else the sections themselves', () => {
  const items = `<item id="nav" href="t/nav.html" properties="nav" media-type="application/xhtml+xml"/>
    <item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>`;
  const files = {
    'book.opf': packageOf(['a.html', 'b.html'], { items }),
    'a.html': page('<p>x</p><h2 class="t">First<br/><i>one</i> &amp;&nbsp;only</h2><h1>No</h1>'),
    'b.html': page('<p>x</p>', 'Second'),
  };
  const nav = `<nav epub:type="landmarks"><ol><li><a href="x">X</a></li></ol></nav><nav epub:type="toc"><ol hidden="">
    <li><span>Part</span><ol><li><a href="../a.html#s">One</a></li>
    <li><a href="../b.html"><img alt="Two"/></a></li></ol></li></ol></nav>`;
  const ncx = `<ncx><navMap><navPoint><navLabel><text>Uno</text></navLabel><content src="a.html"/><navPoint>
    <navLabel><text>Due</text></navLabel><content src="b.html#x"/></navPoint></navPoint></navMap></ncx>`;

  const contentsWith = (more: Record<string, string>) => contents(BookDocument.open(epubOf({ ...files, ...more })));
  expect(contentsWith({ 'toc.ncx': ncx, 't/nav.html': page(nav) })).toEqual([
    '0 Part → a.html#s',
    '1> One → a.html#s',
    '2> Two → b.html',
  ]);
  for (const list of ['', '<ol><li><a href="gone.html">A</a></li></ol>']) {
    expect(contentsWith({ 'toc.ncx': ncx, 't/nav.html': page(`<nav epub:type="toc">${list}</nav>`) })).toEqual([
      '0 Uno → a.html',
      '1> Due → b.html#x',
    ]);
  }
  const loose = `<nav><ol><li>Part<div><ul><li><a href="../A.html">One</a></li></ul></div></li></ol>
    <ol><li>End</li></ol></nav>`;
  expect(contentsWith({ 't/nav.html': page(loose) })).toEqual(['0 Part → a.html', '1> One → a.html', '2 End → ']);
  expect(contentsWith({})).toEqual(['0 First one & only → a.html', '1 Second → b.html']);
});

test("a section of a kind that can't be shown gives way to its fallback, and links follow", () => {
  const items = `<item id="draw" href="a.svg" media-type="image/svg+xml" fallback="page"/>
    <item id="data" href="a.json" media-type="application/json" fallback="draw"/>
    <item id="page" href="a.html" media-type="application/xhtml+xml" fallback="data"/>
    <item id="lone" href="b.svg" media-type="image/svg+xml"/>
    <item id="pic" href="p.png" media-type="image/png"/>
    <item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>`;
  const spine = ['data', 'lone', 'pic'].map((id) => `<itemref idref="${id}"/>`).join('');
  const book = BookDocument.open(
    epubOf({
      'book.opf': packageOf([], { items, spine }),
      'a.json': '{}',
      'a.svg': '<svg/>',
      'a.html': page('shown'),
      'p.png': '',
      'b.svg': '<svg><title>t</title><g><image href="p.png"/><text>drawn</text></g></svg>',
      'toc.ncx': `<ncx><navMap><navPoint><navLabel><text>A</text></navLabel><content src="a.json#x"/></navPoint></navMap>
      </ncx>`,
    }),
  );
  expect(contents(book)).toEqual(['0 A → a.html#x']);
  expect([0, 1, 2].map((index) => printBoxes(book.section(index).boxes))).toEqual([
    'body "shown"',
    'image <p.png>\ntext "drawn"',
    'img <p.png>',
  ]);
});

test('a picture in the reading order is shown, not its fallback', () => {
  const items = '<item id="pic" href="p.jpg" media-type="image/jpeg" fallback="a.html"/>';
  const opf = packageOf(['a.html'], { items, spine: '<itemref idref="pic"/>' });
  const book = BookDocument.open(epubOf({ 'book.opf': opf, 'a.html': page('No pictures here'), 'p.jpg': '' }));
  expect(printBoxes(book.section(0).boxes)).toBe('img <p.jpg>');
});

test('an entry for a part of a file that is read already keeps its number, but is not read again', () => {
  const entries = ['a.html', 'a.html#one', 'b.html#one', 'b.html#two', 'a.html'];
  const book = BookDocument.open(epubOf({ 'book.opf': packageOf(entries), 'a.html': page('a'), 'b.html': page('b') }));
  expect(book.info.spine.map(({ href, linear, size }) => [href, linear, size > 0])).toEqual([
    ['a.html', true, true],
    ['a.html', false, false],
    ['b.html', true, true],
    ['b.html', false, false],
    ['a.html', true, true],
  ]);
});

test('only what the page needs of the tree leaves the book', () => {
  const body = '<p id="a" class="b" xml:lang="en">x</p>';
  const files = { 'book.opf': packageOf(['a.html']), 'a.html': `<html lang="de"><head/><body>${body}</body></html>` };
  const { document, language, text } = BookDocument.open(epubOf(files)).section(0);
  expect(document.byId('a')!.attributes).toEqual({ id: 'a', 'xml:lang': 'en' });
  expect([language, text.leaves[0]!.text]).toEqual(['de', 'x']);
});

test('scrambled fonts come back readable; chapters under other locks refuse the book', () => {
  const uuid = 'urn:uuid:00010203-0405-0607-0809-0a0b0c0d0e0f';
  const font = Uint8Array.from({ length: 2000 }, (_, i) => (i < 4 ? [0, 1, 0, 0][i]! : i & 255));
  const scrambled = (key: Uint8Array, length: number) =>
    font.map((byte, i) => (i < length ? byte ^ key[i % key.length]! : byte));
  const lock = (path: string, method: string) => `<EncryptedData><EncryptionMethod Algorithm="${method}"/>
    <CipherData><CipherReference URI="${path}"/></CipherData></EncryptedData>`;
  const files = {
    'book.opf': packageOf(['a.html'], {
      metadata: `<dc:identifier>other</dc:identifier><dc:identifier id="id"> ${uuid}\n</dc:identifier>`,
    }),
    'a.html': page('a'),
    'idpf.otf': scrambled(createHash('sha1').update(uuid).digest(), 1040),
    'adobe.otf': scrambled(
      Uint8Array.from({ length: 16 }, (_, i) => i),
      1024,
    ),
  };
  const locks =
    lock('idpf.otf', 'http://www.idpf.org/2008/embedding') + lock('adobe.otf', 'http://ns.adobe.com/pdf/enc#RC');
  const book = BookDocument.open(epubOf({ ...files, 'META-INF/encryption.xml': `<encryption>${locks}</encryption>` }));
  expect(book.bytesOf('idpf.otf')).toEqual(font);
  expect(book.bytesOf('adobe.otf')).toEqual(font);
  expect(book.bytesOf('adobe.otf', 1999)).toBeUndefined();
  expect(book.bytesOf('missing.otf')).toBeUndefined();

  const drm = `<encryption>${lock('a.html', 'http://www.w3.org/2001/04/xmlenc#aes256-cbc')}</encryption>`;
  expect(() => BookDocument.open(epubOf({ ...files, 'META-INF/encryption.xml': drm }))).toThrow(
    expect.objectContaining({ code: 'invalid', message: expect.stringContaining('DRM') }),
  );
});

test.skipIf(!corpus)('the fonts of real books are revealed', () => {
  for (const name of ['samples/wasteland-otf-obf.epub', 'w3c/ocf-font_obfuscation.epub']) {
    const book = BookDocument.open(corpusBook(name));
    const fonts = book.section(0).fontFaces.map((face) => book.bytesOf(face.path)!);
    expect(fonts.map(isWholeFont), name).toEqual(fonts.map(() => true));
    expect(fonts.length).toBeGreaterThan(0);
  }
});

test('pictures written into their address are files too', () => {
  const picture = page('<img src="data:image/png;base64,AQID"/>');
  const book = BookDocument.open(epubOf({ 'book.opf': packageOf(['a.html']), 'a.html': picture }));
  const [box] = book.section(0).boxes;
  expect(box!.kind === 'image' && book.bytesOf(box!.path)).toEqual(Uint8Array.of(1, 2, 3));
  expect(book.bytesOf('data:text/plain,a%20b')).toEqual(strToU8('a b'));
  expect(book.bytesOf('data:,%')).toBeUndefined();
});

test('a damaged chapter is an error of its own section only', () => {
  const bytes = epubOf({ 'book.opf': packageOf(['a.html', 'b.html']), 'a.html': page('aaaa'), 'b.html': page('b') });
  const { headerOffset } = readZipDirectory(bytes).find((entry) => entry.name === 'a.html')!;
  bytes[headerOffset + 30 + 'a.html'.length + 3]! ^= 255;
  const book = BookDocument.open(bytes);
  expect(() => book.section(0)).toThrow();
  expect(printBoxes(book.section(1).boxes)).toBe('body "b"');
});

const navigation = '<item id="nav" href="nav.html" properties="nav" media-type="application/xhtml+xml"/>';

test.each([
  ['a long chapter read over and over', { spine: '<itemref idref="a.html"/>'.repeat(20_000) }],
  [
    'fallbacks from file to file',
    {
      items: Array.from({ length: 50_000 }, (_, i) => `<item id="${i}" href="${i}" fallback="${i + 1}"/>`).join(''),
    },
  ],
  ['an entry of the contents in countless pieces', { items: navigation }],
])(
  'hostile packages open soon: %s',
  (_, parts) => {
    const book = epubOf({
      'book.opf': packageOf(['a.html'], parts),
      'a.html': page('<p>x</p>'.repeat(50_000)),
      'nav.html': page(`<nav><ol><li>${'<b/>'.repeat(200_000)}<a href="a.html">A</a></li></ol></nav>`),
    });
    expect(BookDocument.open(book).info.toc[0]!.href).toBe('a.html');
  },
  10_000,
);

test('a file without an id stands in for no other', () => {
  const ncx = `<ncx><navMap><navPoint><navLabel><text>A</text></navLabel><content src="a.html"/></navPoint></navMap>
    </ncx>`;
  const items = `<item href="p.png" media-type="image/png"/><item id="d" href="d.svg" media-type="image/svg+xml"/>
    <item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>`;
  const book = BookDocument.open(
    epubOf({
      'book.opf': packageOf(['a.html'], { items }),
      'a.html': page('<img src="d.svg"/>'),
      'd.svg': '',
      'p.png': '',
      'toc.ncx': ncx,
    }),
  );
  expect([...contents(book), printBoxes(book.section(0).boxes)]).toEqual(['0 A → a.html', 'img <d.svg>']);
});

test.each([
  ['no archive', strToU8('PK nothing')],
  ['no package', epubOf({ 'a.html': page('a') })],
  ['nothing to read', epubOf({ 'book.opf': packageOf([]) })],
])('refuses a file with %s', (_, bytes) => {
  expect(() => BookDocument.open(bytes)).toThrow(
    expect.objectContaining({ name: 'BookOpenException', code: 'invalid' }),
  );
});
