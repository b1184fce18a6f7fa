/*
 * Turns a title, an author and plain-text chapters into the bytes of an EPUB 3 file. `buildEpub`
 * makes each document as a string, gathers them by their path in the archive and zips them in
 * memory. Text from the book passes through `escapeXml` on its way into the markup.
 */
import { strToU8, zipSync } from 'fflate';
import type { TxtChapter } from './txt_chapters.ts';

export interface EpubContent {
  readonly author: string;
  readonly chapters: readonly TxtChapter[];
  readonly title: string;
  readonly lang?: string;
}

/** Makes a book of plain chapters, so that the reader only ever opens EPUB. */
export function buildEpub({ author, chapters, title, lang = 'zh' }: EpubContent): Uint8Array<ArrayBuffer> {
  // Ids count from 1 and serve as manifest ids and file names alike. `navigation` forms the same
  // names by itself, so a change here must be made there too, or the contents list would link to
  // files that don't exist.
  const ids = chapters.map((_, i) => `ch${i + 1}`);
  const files: Record<string, string> = {
    'META-INF/container.xml': container,
    'OEBPS/content.opf': packageDocument(title, author, lang, ids),
    'OEBPS/nav.xhtml': navigation(title, lang, chapters),
  };
  chapters.forEach((chapter, i) => (files[`OEBPS/${ids[i]}.xhtml`] = chapterDocument(chapter, lang)));
  return zipSync({
    // First and uncompressed, so that the file can be told by its first bytes.
    mimetype: [strToU8('application/epub+zip'), { level: 0 }],
    ...Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])),
  });
}

/**
 * Names the package document by its path from the archive's root; it must match the key under
 * which `buildEpub` stores that document.
 */
const container = `<?xml version="1.0" encoding="utf-8"?>
<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container">
  <rootfiles>
    <rootfile full-path="OEBPS/content.opf" media-type="application/oebps-package+xml"/>
  </rootfiles>
</container>`;

/**
 * Each call draws a new random identifier, so building the same text twice gives two different
 * books. An empty language leaves its element out, whereas an undefined one has already become
 * "zh" in `buildEpub`.
 */
function packageDocument(title: string, author: string, lang: string, ids: readonly string[]): string {
  return `<?xml version="1.0" encoding="utf-8"?>
<package version="3.0" unique-identifier="bookid" xmlns="http://www.idpf.org/2007/opf">
  <metadata xmlns:dc="http://purl.org/dc/elements/1.1/">
    <dc:identifier id="bookid">urn:uuid:${crypto.randomUUID()}</dc:identifier>
    <dc:title>${escapeXml(title)}</dc:title>
    <dc:creator>${escapeXml(author)}</dc:creator>
    ${lang && `<dc:language>${escapeXml(lang)}</dc:language>`}
  </metadata>
  <manifest>
    <item id="nav" href="nav.xhtml" media-type="application/xhtml+xml" properties="nav"/>
${ids.map((id) => `    <item id="${id}" href="${id}.xhtml" media-type="application/xhtml+xml"/>`).join('\n')}
  </manifest>
  <spine>
${ids.map((id) => `    <itemref idref="${id}"/>`).join('\n')}
  </spine>
</package>`;
}

function navigation(title: string, lang: string, chapters: readonly TxtChapter[]): string {
  const entries = chapters.map((chapter, i) => {
    return `      <li><a href="ch${i + 1}.xhtml">${escapeXml(chapter.title)}</a></li>`;
  });
  // The language attribute needs a value even when the book has none, so an empty one becomes "en"
  // here and in the chapters.
  const language = escapeXml(lang || 'en');
  return `<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE html>
<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops" xml:lang="${language}">
<head><meta charset="utf-8"/><title>${escapeXml(title)}</title></head>
<body>
  <nav epub:type="toc">
    <h1>${escapeXml(title)}</h1>
    <ol>
${entries.join('\n')}
    </ol>
  </nav>
</body>
</html>`;
}

function chapterDocument({ title, text }: TxtChapter, lang: string): string {
  // Each line that isn't blank becomes a paragraph: "a\n\n  b " gives "a" and "b". Trimming also
  // removes the carriage return of Windows line ends and indents made of full-width spaces.
  const paragraphs = text
    .split(/\n+/)
    .map((line) => line.trim())
    .filter((line) => line !== '');
  return `<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE html>
<html xmlns="http://www.w3.org/1999/xhtml" xml:lang="${escapeXml(lang || 'en')}">
<head><meta charset="utf-8"/><title>${escapeXml(title)}</title></head>
<body>
  <h2>${escapeXml(title)}</h2>
${paragraphs.map((paragraph) => `    <p>${escapeXml(paragraph)}</p>`).join('\n')}
</body>
</html>`;
}

/** Control characters and halves of characters, which no XML document may hold, not even escaped. */
// oxlint-disable-next-line no-control-regex
const forbidden = /[\0-\x08\x0b\x0c\x0e-\x1f\p{Surrogate}\ufffe\uffff]/gu;

/**
 * The ampersand has to go first, or the ones that the later steps write would be escaped again and
 * "<" would end up as "&amp;lt;". Apostrophes stay as they are, so attribute values must stand in
 * double quotes.
 */
function escapeXml(text: string): string {
  return text
    .replace(forbidden, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}
