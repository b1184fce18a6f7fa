import { expect, test } from 'vitest';
import { bookImportErrorText, importedBookAuthorForDisplay } from './import_messages.ts';
import { inspectBookImport } from './inspect_book_import.ts';
import { archiveOf, epubWith, packageDocument, withField } from './testing/test_archives.ts';

const inspect = (fileName: string, content: Uint8Array<ArrayBuffer> | string) =>
  inspectBookImport({ bytes: new Blob([content]), fileName });

test('tells what a book is, from its package or from its name', async () => {
  const epub = epubWith();
  expect(await inspect('book.EPUB', epub)).toEqual({
    title: 'Sense & Sensibility',
    author: 'Jane Austen',
    lang: 'en',
    sha256: expect.stringMatching(/^[0-9a-f]{64}$/),
    fileName: 'book.EPUB',
    size: epub.length,
    cover: undefined,
  });
  const silent = packageDocument.replace(/<metadata>.*<\/metadata>/s, '');
  const nameless = await inspect('Moby.Dick.epub', epubWith({ 'OEBPS/book.opf': silent }));
  expect(nameless).toMatchObject({ title: 'Moby.Dick', author: '导入书籍', lang: 'en' });
  expect(importedBookAuthorForDisplay(nameless.author, true)).toBe('Unknown author');
  expect(await inspect('西游记.txt', '第一回\n灵根育孕源流出')).toMatchObject({
    title: '西游记',
    author: '导入书籍',
    lang: 'zh',
  });
  const { sha256 } = await inspect('abc.txt', 'abc');
  expect(sha256).toBe('ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad');
});

test.each([
  ['<dc:title>Alice&#39;s Adventures &#x2014; I</dc:title>', "Alice's Adventures — I"],
  ['<dc:title dir="rtl">ספר 1!</dc:title>', '\u2067ספר 1!\u2069'],
])('the title %s is read as the reader does, wherever the container looks for the package', async (element, title) => {
  const book = epubWith({
    'META-INF/container.xml': '<rootfile full-path="missing.opf"/>',
    'OEBPS/book.opf': packageDocument.replace(/<dc:title.*<\/dc:title>/, element),
  });
  expect(await inspect('a.epub', book)).toMatchObject({ title });
});

test('a book that calls itself a whole novel gets the beginning of it, in whole characters', async () => {
  const long = (letter: string) => letter.repeat(20_000);
  const boastful = packageDocument.replace('Jane Austen', long('a ')).replace(' Sense &amp; Sensibility ', long('𝕒'));
  const { title, author } = await inspect('a.epub', epubWith({ 'OEBPS/book.opf': boastful }));
  expect([title, author]).toEqual(['𝕒'.repeat(200), 'a '.repeat(60)]);
});

test('a text saved as "Unicode" is no binary file, but a binary file stays one behind its mark', async () => {
  const wide = (text: string) => new Uint8Array(Buffer.from(`\ufeff${text}`, 'utf16le'));
  expect(await inspect('西游记.txt', wide('第一回\r\n灵根育孕源流出'))).toMatchObject({ lang: 'zh' });
  await expect(inspect('a.txt', wide('A\0B'))).rejects.toThrow('TXT 文件含有二进制内容');
});

const chapter = 'OEBPS/c1.xhtml';
const empty = new Uint8Array();
const damaged = 'The file is damaged or uses an unsupported EPUB format.';
const invalidPath: [string, string] = ['EPUB 包含无效文件路径', 'The EPUB contains an invalid path or link.'];
const anotherFormat: [string, string] = [
  '仅支持 EPUB、TXT 或内含单本书的 ZIP',
  'Choose an EPUB, TXT, or a ZIP containing one book.',
];

test.each<[string, string, Uint8Array<ArrayBuffer> | string, string, string]>([
  ['an empty file', 'a.epub', empty, '文件内容为空', 'The file is empty.'],
  ['no extension', 'book', epubWith(), ...anotherFormat],
  ['an extension that every object has', 'book.constructor', 'no book', ...anotherFormat],
  ['a document', 'book.docx', epubWith(), ...anotherFormat],
  [
    'a Kindle book',
    'book.azw3',
    epubWith(),
    '这是 Kindle 格式，请到原站下载 EPUB 版本',
    'This is a Kindle file. Download the EPUB version from the site instead.',
  ],
  [
    'a picture called a text',
    'a.txt',
    new Uint8Array([65, 0, 66]),
    'TXT 文件含有二进制内容',
    'The TXT file contains binary data.',
  ],
  ['a blank text', 'a.txt', ' \n\n ', 'TXT 内容为空', 'The TXT file has no text.'],
  [
    'a text in no known encoding',
    'a.txt',
    new Uint8Array([0x81, 0x20, 0x41]),
    'TXT 编码暂不支持（目前支持 UTF-8 / GBK）',
    'The encoding of the TXT file is unsupported. Save it as UTF-8 or GBK.',
  ],
  ['no archive', 'a.epub', 'PK and nothing more', 'EPUB 文件损坏或格式不支持', damaged],
  ['an archive cut in half', 'a.epub', epubWith().slice(0, 400), 'EPUB 文件损坏或格式不支持', damaged],
  ['an archive of something else', 'a.epub', archiveOf({ 'a.txt': 'text' }), '文件不是有效的 EPUB', damaged],
  [
    'a book without a container',
    'a.epub',
    archiveOf({ mimetype: 'application/epub+zip', 'a.opf': '' }),
    '文件不是有效的 EPUB',
    damaged,
  ],
  ['a book in no order', 'a.epub', epubWith({ 'OEBPS/book.opf': '<package/>' }), '文件不是有效的 EPUB', damaged],
  [
    'a book whose chapters are all missing',
    'a.epub',
    epubWith({ 'OEBPS/book.opf': packageDocument.replace('c1.xhtml', 'c2.xhtml') }),
    '文件不是有效的 EPUB',
    damaged,
  ],
  [
    'a locked file',
    'a.epub',
    withField(epubWith(), chapter, 'flags', 1),
    '暂不支持加密 EPUB',
    'Encrypted EPUB files are unsupported.',
  ],
  ['a way out of the book', 'a.epub', epubWith({ 'a/../../evil.xhtml': '' }), ...invalidPath],
  ['a path from the root', 'a.epub', epubWith({ '/etc/x': '' }), ...invalidPath],
  ['a drive', 'a.epub', epubWith({ 'C:\\x': '' }), ...invalidPath],
  ['two files of one name', 'a.epub', epubWith({ 'OEBPS\\c1.xhtml': '' }), ...invalidPath],
  [
    'a link',
    'a.epub',
    withField(epubWith(), chapter, 'attributes', 0xa1ff0000),
    'EPUB 包含不支持的链接文件',
    'The EPUB contains an invalid path or link.',
  ],
  [
    'another compression',
    'a.epub',
    withField(epubWith(), chapter, 'method', 12),
    'EPUB 压缩格式不支持',
    'The EPUB uses an unsupported compression format.',
  ],
  ['a wrong checksum', 'a.epub', withField(epubWith(), chapter, 'crc', 1), 'EPUB 内容校验失败', damaged],
  ['more than declared', 'a.epub', withField(epubWith(), chapter, 'size', 5), 'EPUB 解压内容超过声明大小', damaged],
  ['less than declared', 'a.epub', withField(epubWith(), chapter, 'size', 5000), 'EPUB 内容校验失败', damaged],
  [
    'one huge file',
    'a.epub',
    withField(epubWith(), chapter, 'size', (32 << 20) + 1),
    'EPUB 解压后过大',
    'The unpacked EPUB is too large.',
  ],
  [
    'protection',
    'a.epub',
    epubWith({ 'META-INF/encryption.xml': '<encryption/>' }),
    '这本 EPUB 受版权保护（DRM），暂不支持',
    'This EPUB is DRM-protected and cannot be imported.',
  ],
])('refuses %s in both languages', async (_, fileName, content, chinese, english) => {
  const refusal = await inspect(fileName, content).catch((error: unknown) => error);
  expect(refusal).toMatchObject({ name: 'FormatError', message: chinese });
  expect(bookImportErrorText(chinese, true)).toBe(english);
  expect(bookImportErrorText(chinese, false)).toBe(chinese);
});

test('limits hold to the last file and the last byte', async () => {
  const tooLong = new Blob([new Uint8Array((64 << 20) + 1)]);
  const inspection = inspectBookImport({ bytes: tooLong, fileName: 'a.txt' });
  await expect(inspection).rejects.toThrow('文件超过 64 MB，请选择较小的 EPUB 或 TXT');

  const many = (count: number) =>
    epubWith(Object.fromEntries(Array.from({ length: count - 4 }, (_, i) => [`${i}.css`, ''])));
  await expect(inspect('a.epub', many(10_000))).resolves.toMatchObject({ lang: 'en' });
  await expect(inspect('a.epub', many(10_001))).rejects.toThrow('EPUB 内文件数量过多');

  const styles = Array.from({ length: 9 }, (_, i) => `${i}.css`);
  const nine = epubWith(Object.fromEntries(styles.map((name) => [name, ''])));
  const bomb = styles.reduce((archive, name) => withField(archive, name, 'size', 30 << 20), nine);
  await expect(inspect('a.epub', bomb)).rejects.toThrow('EPUB 解压后过大');
});

// It would take hours if any step went back over what it has read.
test('markup that is opened again and again and never closed holds nothing up', async () => {
  const open = (tag: string) => tag.repeat((1 << 20) / tag.length);
  const book = epubWith({
    'META-INF/container.xml': open('full-path="'),
    'OEBPS/book.opf': `<package><manifest><item id="c1" href="c1.xhtml"/></manifest><spine><itemref idref="c1"/></spine>${open('<item ')}${open('<dc:title ')}${open('a')}`,
    'OEBPS/c1.xhtml': open('<script'),
    'OEBPS/c2.xhtml': open('<'),
  });
  expect((await inspect('a.epub', book)).lang).toBe('en');
});

test.each(['unknown', 'und'])('a package that calls its language "%s" leaves it to the text', async (tag) => {
  const silent = packageDocument.replace('en-GB', tag);
  const french = '<html><style>the and of to</style><p>Les trois mousquetaires ne sont pas dans une auberge</p></html>';
  expect((await inspect('a.epub', epubWith({ 'OEBPS/book.opf': silent, 'OEBPS/c1.xhtml': french }))).lang).toBe('fr');
});
