import { epubOf, packageOf } from './test_epub.ts';

interface TestChapter {
  /** What stands in the body. */
  readonly body: string;
  readonly linear: boolean;
}

/** A small book for tests: "0.xhtml", "1.xhtml" … with a table of contents of [label, link] pairs. */
export function testBook(
  chapters: readonly (string | TestChapter)[],
  toc: readonly (readonly [string, string])[] = [],
  { rtl = false } = {},
): Uint8Array<ArrayBuffer> {
  const sections = chapters.map((each) => (typeof each === 'string' ? { body: each, linear: true } : each));
  const names = sections.map((_, i) => `${i}.xhtml`);
  const links = toc.map(([label, href]) => `<li><a href="${href}">${label}</a></li>`).join('');
  const direction = rtl ? '<spine page-progression-direction="rtl">' : '<spine>';
  return epubOf({
    'book.opf': packageOf(names, {
      metadata: '<dc:title>Test</dc:title><dc:language>en</dc:language>',
      items: '<item id="nav" href="nav.xhtml" properties="nav" media-type="application/xhtml+xml"/>',
      spine: sections
        .map(({ linear }, i) => `<itemref idref="${names[i]}" linear="${linear ? 'yes' : 'no'}"/>`)
        .join(''),
    }).replace('<spine>', direction),
    'nav.xhtml': pageOf(`<nav epub:type="toc"><ol>${links}</ol></nav>`),
    ...Object.fromEntries(sections.map(({ body }, i) => [names[i]!, pageOf(body)])),
  });
}

function pageOf(body: string): string {
  const names = 'xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"';
  return `<html ${names}><head><title/></head><body>${body}</body></html>`;
}
