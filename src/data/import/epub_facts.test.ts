/*
 * Checks which picture is taken as a book's cover, and in which order the hints in the package
 * count. Each case puts its own manifest items into one fixed set of files and compares only the
 * kind of picture found, so the candidates in a case differ in format.
 */
import { expect, test } from 'vitest';
import { pngOfSize } from '../../common/testing/png_of_size.ts';
import { BookArchive } from '../../engine/book/book_archive.ts';
import { readPackage } from '../../engine/book/package_document.ts';
import { readEpubCover } from './epub_facts.ts';
import { epubWith } from './testing/test_archives.ts';

const png = pngOfSize(3, 2);
const jpg = new Uint8Array([255, 216, 255, 192, 0, 17, 8, 0, 2, 0, 3]);
const gif = new Uint8Array([71, 73, 70, 56, 57, 97]);

/**
 * Added to the first case to show that the property wins over an id.
 */
const named = '<item id="Cover" href="b.jpg" media-type="image/jpeg"/>';

// Where the name or the id decides, the wrong picture comes first in the manifest, so taking the
// first image would fail.
test.each([
  ['its property', `<item href="x/a.png" properties="other cover-image"/>${named}`, 'png'],
  ['a meta element', '<meta name="Cover" content="i"/><item id="i" href="b.jpg"/>', 'jpg'],
  [
    'its name',
    '<item href="b.jpg" media-type="image/jpeg"/><item href="x/Cover%20a.png" media-type="Image/png"/>',
    'png',
  ],
  ['its id', `<item href="x/a.png" media-type="image/png"/>${named}`, 'jpg'],
  ['single quotes', "<item href='x/a.png' properties='cover-image'/>", 'png'],
  ['a prefix', '<opf:meta name="cover" content="i"/><opf:item id="i" href="b.jpg"/>', 'jpg'],
  ['its page', '<item id="c" properties="cover-image" href="Text/cover.xhtml"/>', 'jpg'],
  ['nothing', '<item href="b.jpg" media-type="image/jpeg"/>', undefined],
  ['a picture of another kind', '<item href="c.gif" properties="cover-image"/>', undefined],
  ['a picture that would fill the memory', '<item href="d.png" properties="cover-image"/>', undefined],
])('finds a cover by %s', (_, items, ext) => {
  // The cover page leads to "OEBPS/b.jpg" once its address is resolved from the "Text" folder and
  // the query is dropped. The 6000 by 6000 picture stands for 36 million pixels.
  const files = epubWith({
    'OEBPS/book.opf': `<package xmlns:opf="http://www.idpf.org/2007/opf">${items}</package>`,
    'OEBPS/x/a.png': png,
    'OEBPS/x/Cover a.png': png,
    'OEBPS/b.jpg': jpg,
    'OEBPS/c.gif': gif,
    'OEBPS/d.png': pngOfSize(6000, 6000),
    'OEBPS/Text/cover.xhtml': '<body><img alt="" src="../b.jpg?x=1"/></body>',
  });
  const archive = new BookArchive(files);
  expect(readEpubCover(archive, readPackage(archive)!)?.ext).toBe(ext);
});
