import { strToU8, zipSync } from 'fflate';

/** An archive of the given texts with a container that names "book.opf". */
export function epubOf(files: Readonly<Record<string, string | Uint8Array>>): Uint8Array<ArrayBuffer> {
  const container = '<container><rootfiles><rootfile full-path="book.opf"/></rootfiles></container>';
  const own = { mimetype: 'application/epub+zip', 'META-INF/container.xml': container };
  const entries = Object.entries({ ...own, ...files }).map(
    ([name, file]) => [name, typeof file === 'string' ? strToU8(file) : file] as const,
  );
  return zipSync(Object.fromEntries(entries));
}

/** A package document with one item for each path, all in reading order unless `spine` says otherwise. */
export function packageOf(paths: readonly string[], { metadata = '', spine = '', items = '' } = {}): string {
  const type = (path: string) => (path.endsWith('.svg') ? 'image/svg+xml' : 'application/xhtml+xml');
  const own = paths.map((path) => `<item id="${path}" href="${path}" media-type="${type(path)}"/>`).join('');
  return `<package unique-identifier="id" xmlns:dc="http://purl.org/dc/elements/1.1/"><metadata>${metadata}</metadata>
    <manifest>${own}${items}</manifest>
    <spine>${spine || paths.map((path) => `<itemref idref="${path}"/>`).join('')}</spine></package>`;
}
