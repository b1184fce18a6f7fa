import { strToU8, zipSync } from 'fflate';

interface TestChapter {
  /** What stands in the body. */
  readonly body: string;
  readonly linear?: boolean;
}

/** A small book for tests: "0.xhtml", "1.xhtml" … with a table of contents of [label, link] pairs. */
export function testBook(chapters: readonly (string | TestChapter)[], toc: readonly (readonly [string, string])[] = []) {
  const sections = chapters.map((chapter) => (typeof chapter === 'string' ? { body: chapter } : chapter));
  const html = (body: string) =>
    `<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"><head><title/></head><body>${body}</body></html>`;
  const links = toc.map(([label, href]) => `<li><a href="${href}">${label}</a></li>`).join('');
  const files: Record<string, string> = {
    'META-INF/container.xml':
      '<container xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><rootfiles><rootfile full-path="book.opf"/></rootfiles></container>',
    'book.opf':
      '<package xmlns="http://www.idpf.org/2007/opf" version="3.0"><metadata xmlns:dc="http://purl.org/dc/elements/1.1/">' +
      '<dc:title>Test</dc:title><dc:language>en</dc:language></metadata>' +
      '<manifest><item id="nav" href="nav.xhtml" properties="nav" media-type="application/xhtml+xml"/>' +
      sections.map((_, i) => `<item id="s${i}" href="${i}.xhtml" media-type="application/xhtml+xml"/>`).join('') +
      '</manifest><spine>' +
      sections.map(({ linear }, i) => `<itemref idref="s${i}" linear="${linear === false ? 'no' : 'yes'}"/>`).join('') +
      '</spine></package>',
    'nav.xhtml': html(`<nav epub:type="toc"><ol>${links}</ol></nav>`),
  };
  sections.forEach(({ body }, i) => (files[`${i}.xhtml`] = html(body)));
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])));
}
