import { strToU8, type Zippable, zipSync } from 'fflate';
import { readZipDirectory } from '../../../engine/book/zip_archive.ts';

type Content = string | Uint8Array;

export function archiveOf(files: Readonly<Record<string, Content>>): Uint8Array<ArrayBuffer> {
  const all: Zippable = {};
  for (const [name, content] of Object.entries(files)) {
    all[name] = typeof content === 'string' ? strToU8(content) : content;
  }
  return zipSync(all, { level: 1 });
}

export const packageDocument = `<package xmlns:dc="http://purl.org/dc/elements/1.1/"><metadata>
  <dc:title id="t"> Sense &amp; Sensibility </dc:title><dc:creator>Jane Austen</dc:creator>
  <dc:language>en-GB</dc:language>
</metadata><manifest><item id="c1" href="c1.xhtml" media-type="application/xhtml+xml"/></manifest>
<spine><itemref idref="c1"/></spine></package>`;

/** A sound book with further files, or others in the place of its own. */
export function epubWith(files: Readonly<Record<string, Content>> = {}): Uint8Array<ArrayBuffer> {
  return archiveOf({
    mimetype: 'application/epub+zip',
    'META-INF/container.xml': '<container><rootfiles><rootfile full-path="OEBPS/book.opf"/></rootfiles></container>',
    'OEBPS/book.opf': packageDocument,
    'OEBPS/c1.xhtml': '<html><body><p>The family of Dashwood had long been settled in Sussex.</p></body></html>',
    ...files,
  });
}

/** Where a record of the archive's directory keeps what. */
const fields = { flags: [8, 2], method: [10, 2], crc: [16, 4], size: [24, 4], attributes: [38, 4] } as const;

/** The archive with a false entry in its directory. */
export function withField(
  archive: Uint8Array<ArrayBuffer>,
  name: string,
  field: keyof typeof fields,
  value: number,
): Uint8Array<ArrayBuffer> {
  const bytes = archive.slice();
  const view = new DataView(bytes.buffer);
  let record = view.getUint32(bytes.length - 6, true);
  for (const entry of readZipDirectory(bytes)) {
    if (entry.name === name) break;
    for (const length of [28, 30, 32].map((at) => view.getUint16(record + at, true))) record += length;
    record += 46;
  }
  const [at, length] = fields[field];
  if (length === 2) view.setUint16(record + at, value, true);
  else view.setUint32(record + at, value, true);
  return bytes;
}
