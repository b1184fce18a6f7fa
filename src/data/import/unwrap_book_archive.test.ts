import { expect, test } from 'vitest';
import { archiveOf, withField } from './testing/test_archives.ts';
import { unwrapBookArchive } from './unwrap_book_archive.ts';

async function unwrap(content: Uint8Array<ArrayBuffer> | string, fileName = 'novel.zip') {
  const { bytes, fileName: name } = await unwrapBookArchive({ bytes: new Blob([content]), fileName });
  return [name, await bytes.text()];
}

const book = 'An undoubted book. '.repeat(50);
const one = archiveOf({ 'in/a.epub': book });
const crowd = archiveOf({ 'b.epub': book, 'notes.txt': 'x', '__MACOSX/._c.epub': 'x' });
/** The name is in GBK, and nothing says so. */
const foreign = archiveOf({ 'xx.epub': book });
for (const [i, byte] of foreign.entries()) {
  if (byte === 0x78 && foreign[i + 1] === 0x78) foreign.set([0xca, 0xe9], i);
}

test.each([
  ['a file that is no archive', 'as it is', 'a.epub', ['a.epub', 'as it is']],
  ['the one book', one, undefined, ['a.epub', book]],
  ['a book beside what doesn’t count', crowd, undefined, ['b.epub', book]],
  ['the one text', archiveOf({ 'a.TXT': book, 'cover.jpg': 'x', '.b.txt': 'x' }), undefined, ['a.TXT', book]],
  ['a long name', archiveOf({ [`${'n'.repeat(300)}.epub`]: book }), undefined, [`${'n'.repeat(235)}.epub`, book]],
  ['a name in an unknown encoding', foreign, undefined, ['novel.epub', book]],
])('gives %s', async (_, content, name, expected) => {
  expect(await unwrap(content, name)).toEqual(expected);
});

const many = '压缩包内有多本书，请解压后选择一本';
const damaged = '压缩包损坏或格式不支持';

test.each([
  ['nothing', '', '文件内容为空'],
  ['three bytes', 'PK\x03', damaged],
  ['something else', 'Once upon a time there was a book.', damaged],
  ['two books', archiveOf({ 'a.epub': book, 'b.epub': book }), many],
  ['two texts', archiveOf({ 'a.txt': book, 'b.txt': book }), many],
  ['Kindle and PDF books', archiveOf({ 'b.pdf': '', 'a.mobi': '' }), '这是 Kindle 格式，请到原站下载 EPUB 版本'],
  ['a PDF book', archiveOf({ 'b.pdf': '' }), 'PDF 版面固定，暂不支持点词翻译。请到原站下载 EPUB 或 TXT 版本'],
  ['no book', archiveOf({ 'readme.md': '' }), '压缩包内没有 EPUB 或 TXT'],
  ['an empty book', archiveOf({ 'a.epub': '' }), '文件内容为空'],
  ['a locked book', withField(one, 'in/a.epub', 'flags', 1), '暂不支持加密压缩包'],
  ['a link', withField(one, 'in/a.epub', 'attributes', 0xa1ff0000), damaged],
  ['a huge book', withField(one, 'in/a.epub', 'size', 70_000_000), '压缩包内的书超过 64 MB'],
  ['a book longer than declared', withField(one, 'in/a.epub', 'size', 5), damaged],
  ['a wrong checksum', withField(one, 'in/a.epub', 'crc', 5), damaged],
])('refuses %s', async (_, content, message) => {
  await expect(unwrap(content)).rejects.toThrow(expect.objectContaining({ name: 'FormatError', message }));
});
