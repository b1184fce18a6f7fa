/*
 * Checks which encryption lists leave a book readable: only those that name scrambled fonts within
 * it, each once. `data` writes one entry of a list, `listOf` wraps entries into a document, and
 * `accepts` puts it into a small book and tells whether the check let it pass.
 */
import { expect, test } from 'vitest';
import { BookArchive } from '../../engine/book/book_archive.ts';
import { readPackage } from '../../engine/book/package_document.ts';
import { checkEpubFontObfuscationOnly } from './encryption_policy.ts';
import { archiveOf } from './testing/test_archives.ts';

const idpf = 'http://www.idpf.org/2008/embedding';
const adobe = 'http://ns.adobe.com/pdf/enc#RC';
const aes = 'http://www.w3.org/2001/04/xmlenc#aes128-cbc';

const data = (uri: string, algorithm = idpf) =>
  `<enc:EncryptedData><enc:EncryptionMethod Algorithm="${algorithm}"/>
    <enc:CipherData><enc:CipherReference URI="${uri}"/></enc:CipherData></enc:EncryptedData>`;

/**
 * The manifest covers each way to tell a font: "a.otf" by its media type, "b c.ttf" by its
 * extension alone since it has no type, and "picture.ttf" as an image despite its name. An
 * undefined list leaves the encryption file out altogether.
 */
function accepts(list: string | undefined, others: Readonly<Record<string, string>> = {}): boolean {
  const files = archiveOf({
    'META-INF/container.xml': '<container><rootfiles><rootfile full-path="OEBPS/book.opf"/></rootfiles></container>',
    'OEBPS/book.opf': `<package><manifest><item href="a.otf" media-type="application/vnd.ms-opentype"/>
      <item href="b%20c.ttf"/><item href="c1.xhtml" media-type="application/xhtml+xml"/>
      <item href="picture.ttf" media-type="image/png"/></manifest></package>`,
    ...Object.fromEntries(['a.otf', 'b c.ttf', 'c1.xhtml', 'picture.ttf'].map((name) => [`OEBPS/${name}`, ''])),
    ...(list !== undefined && { 'META-INF/encryption.xml': list }),
    ...others,
  });
  const archive = new BookArchive(files);
  try {
    checkEpubFontObfuscationOnly(archive, readPackage(archive)!);
    return true;
  } catch (error) {
    // Only the refusal meant for the reader counts as a no; an error of another kind fails the
    // test instead of passing for a refusal.
    expect(error).toMatchObject({ name: 'FormatError', message: '这本 EPUB 受版权保护（DRM），暂不支持' });
    return false;
  }
}

const listOf = (...entries: string[]) =>
  `<encryption xmlns:enc="http://www.w3.org/2001/04/xmlenc#">${entries.join('')}</encryption>`;

// Rights alone don't matter while there is no list. The second font's path resolves to "OEBPS/b
// c.ttf", and the padded list has exactly 1,048,576 bytes, the most that is allowed.
test.each([
  ['no list, whatever else', undefined, { 'META-INF/rights.xml': '' }],
  ['scrambled fonts', listOf(data('OEBPS/a.otf'), data('./OEBPS/x/../b%20c.ttf', adobe))],
  ['a list of the largest size', listOf(data('OEBPS/a.otf')).padEnd(1 << 20)],
])('accepts %s', (_, list, others?: Readonly<Record<string, string>>) => {
  expect(accepts(list, others)).toBe(true);
});

// Each case breaks one rule. The doubled slash is dropped when the path is resolved, so both
// entries name the same font, and the oversized list is just one byte over the limit.
test.each<[string, string]>([
  ['an empty list', listOf()],
  ['a list that is no XML', listOf(data('OEBPS/a.otf')).slice(0, -5)],
  ['a list that is too long', listOf(data('OEBPS/a.otf')).padEnd((1 << 20) + 1)],
  ['real encryption', listOf(data('OEBPS/a.otf', aes))],
  ['an unnamed method', listOf(data('OEBPS/a.otf', ''))],
  ['a key', listOf('<enc:EncryptedKey/>', data('OEBPS/a.otf'))],
  ['a chapter', listOf(data('OEBPS/c1.xhtml'))],
  ['a picture with a font’s name', listOf(data('OEBPS/picture.ttf'))],
  ['one font twice', listOf(data('OEBPS/a.otf'), data('OEBPS//a.otf'))],
  ['a font that isn’t there', listOf(data('OEBPS/d.otf'))],
  ['a way out of the book', listOf(data('../OEBPS/a.otf'))],
  ['a path from the root', listOf(data('/OEBPS/a.otf'))],
  ['an address', listOf(data('file:OEBPS/a.otf'))],
  ['a part of a file', listOf(data('OEBPS/a.otf#1'))],
  ['a name that can’t be read', listOf(data('OEBPS/%zz.otf'))],
])('refuses %s', (_, list) => {
  expect(accepts(list)).toBe(false);
});

// The same list passes without the rights file, so that file alone causes the refusal.
test('rights refuse a book that lists encrypted files', () => {
  expect(accepts(listOf(data('OEBPS/a.otf')), { 'META-INF/rights.xml': '<rights/>' })).toBe(false);
});
