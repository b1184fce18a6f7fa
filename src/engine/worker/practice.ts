import { strToU8, zipSync } from 'fflate';
import { BookDocument } from '../book/book_document.ts';

const chapters = Array.from({ length: 50 }, (_, i) => `${i}.xhtml`);
const styles = `h1 + p, section > p:first-child, [lang|="fr"] .a { margin: 1em 0 2%; font: italic 1.2em serif }
  @media all and (min-width: 1px) { p:not(.a) { text-indent: 1em; text-align: center; page-break-after: avoid } }`;

/**
 * Reads a made-up book in small steps. Code that has run before is compiled: the first real book then opens in a
 * quarter of the time.
 */
export function* practise(): Generator<void> {
  const bytes = sampleBook();
  yield;
  const book = BookDocument.open(bytes);
  yield;
  for (const { index } of book.info.spine) {
    book.section(index);
    yield;
  }
}

function sampleBook(): Uint8Array<ArrayBuffer> {
  const items = chapters.map((name) => `<item id="${name}" href="${name}" media-type="application/xhtml+xml"/>`);
  const links = chapters.map((name) => `<li><a href="${name}">Chapter</a></li>`);
  const paragraph = '<p class="a">Some text &amp; <i lang="fr">more</i>\n  of it.</p>\n';
  const names = 'xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"';
  const head = '<head><title>Chapter</title><link rel="stylesheet" href="book.css"/></head>';
  const page = (body: string) => `<html ${names}>${head}<body>${body}</body></html>`;
  const files = {
    'META-INF/container.xml': '<container><rootfiles><rootfile full-path="book.opf"/></rootfiles></container>',
    'book.opf': `<package><metadata/><manifest>${items.join('')}
      <item id="nav" href="nav.xhtml" properties="nav" media-type="application/xhtml+xml"/></manifest>
      <spine>${chapters.map((name) => `<itemref idref="${name}"/>`).join('')}</spine></package>`,
    'book.css': styles.repeat(10),
    'nav.xhtml': page(`<nav epub:type="toc"><ol>${links.join('')}</ol></nav>`),
    ...Object.fromEntries(chapters.map((name) => [name, page(`<h1>Chapter</h1>${paragraph.repeat(20)}`)])),
  };
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])), { level: 1 });
}
