import { detectBookLanguage, normalizeBookLanguage } from '../../common/book_language.ts';
import { BookArchive } from '../../engine/book/book_archive.ts';
import { readPackage } from '../../engine/book/package_document.ts';
import { isDecodable, readImageSize } from '../../common/image_size.ts';
import { ArchiveFiles } from './archive_files.ts';

/** What a book's package says of it; a value that is missing or blank is absent. */
export interface EpubMetadata {
  readonly title?: string | undefined;
  readonly creator?: string | undefined;
  readonly language?: string | undefined;
}

export interface BookCoverFile {
  readonly bytes: Blob;
  readonly ext: 'png' | 'jpg' | 'webp';
}

const sampleLength = 12_000;

// None of these patterns looks beyond the next "<": a hostile file would make them run for hours.
const packagePath = /full-path="([^"]+)"/;
const packageItems = /<item\s[^<>]*>/gi;
const metaElements = /<meta\s[^<>]*>/gi;
const attributes = /(?<![\w:-])([\w:-]+)\s*=\s*"([^"]*)"/g;
const pictureElements = /<img\s[^<>]*>/gi;

/** The facts that an import shows, as the reader will read them. Never fails: a broken file just tells nothing. */
export function readEpubMetadata(bytes: Uint8Array): EpubMetadata {
  const { title, creator, language } = orElse(undefined, () => readPackage(new BookArchive(bytes))) ?? {};
  return { title: title || undefined, creator: creator || undefined, language: language || undefined };
}

/** The picture that the book names as its cover, when it is one that every device shows. */
export function readEpubCover(bytes: Uint8Array): BookCoverFile | undefined {
  return orElse(undefined, () => {
    const files = new ArchiveFiles(bytes);
    if (!files.named('mimetype')) return undefined;
    const path = packagePath.exec(files.text(files.named('META-INF/container.xml')) ?? '')?.[1];
    const entry = files.named(path) ?? files.entries.find(({ name }) => name.toLowerCase().endsWith('.opf'));
    const document = files.text(entry);
    const href = document && coverHref(document);
    if (!href) return undefined;

    let picture = resolve(entry!.name, href);
    if (/\.(xhtml|html?)$/i.test(picture)) {
      const page = files.text(files.named(picture)) ?? '';
      const source = elements(page, pictureElements).find((image) => image['src'])?.['src'];
      if (!source) return undefined;
      picture = resolve(picture, source);
    }
    const file = files.named(picture);
    return file && recognisePicture(files.read(file));
  });
}

function coverHref(document: string): string | undefined {
  const items = elements(document, packageItems).filter((item) => item['href']);
  const named = items.find((item) => item['properties']?.split(/\s+/).includes('cover-image'));
  if (named) return named['href'];
  for (const meta of elements(document, metaElements)) {
    if (meta['name']?.toLowerCase() !== 'cover' || !meta['content']) continue;
    const item = items.find(({ id }) => id === meta['content']);
    if (item) return item['href'];
  }
  const picture = items.find(
    (item) =>
      item['media-type']?.toLowerCase().startsWith('image/') &&
      (item['id']?.toLowerCase() === 'cover' || item['href']!.split('/').at(-1)!.toLowerCase().includes('cover')),
  );
  return picture?.['href'];
}

/** The attributes of every element that the pattern finds, under lower-case names. */
function elements(document: string, pattern: RegExp): Record<string, string>[] {
  return Array.from(document.matchAll(pattern), ([tag]) =>
    Object.fromEntries(Array.from(tag.matchAll(attributes), ([, name, value]) => [name!.toLowerCase(), value!])),
  );
}

/** An archive path as seen from the file at `base`. */
function resolve(base: string, reference: string): string {
  const folder = base.slice(0, Math.max(0, base.lastIndexOf('/')));
  const kept: string[] = [];
  for (const part of `${folder}/${decodeURIComponent(reference.split(/[#?]/)[0]!)}`.split('/')) {
    if (part === '..') kept.pop();
    else if (part !== '' && part !== '.') kept.push(part);
  }
  return kept.join('/');
}

function recognisePicture(bytes: Uint8Array<ArrayBuffer>): BookCoverFile | undefined {
  const size = readImageSize(bytes);
  if (!size || !isDecodable(size)) return undefined;
  const has = (at: number, ...signature: number[]) => signature.every((byte, i) => bytes[at + i] === byte);
  const cover = (ext: BookCoverFile['ext'], type: string) => ({ bytes: new Blob([bytes], { type }), ext });
  if (bytes.length > 7 && has(0, 137, 80, 78, 71)) return cover('png', 'image/png');
  if (has(0, 255, 216, 255)) return cover('jpg', 'image/jpeg');
  if (has(0, 82, 73, 70, 70) && has(8, 87, 69, 66, 80)) return cover('webp', 'image/webp');
  return undefined;
}

/** The language that the book declares, else a guess from its text. */
export function languageForEpubBytes(bytes: Uint8Array, declared: string | undefined): string {
  return normalizeBookLanguage(declared) ?? detectBookLanguage(sampleEpubText(bytes));
}

/** The first characters of the chapters' text, in the order of the archive. */
function sampleEpubText(bytes: Uint8Array): string {
  return orElse('', () => {
    const files = new ArchiveFiles(bytes);
    let sample = '';
    for (const entry of files.entries) {
      const name = entry.name.toLowerCase();
      if (name.includes('nav') || !/\.(xhtml|html?)$/.test(name)) continue;
      sample += textOf(files.text(entry)!);
      if (sample.length >= sampleLength) break;
    }
    return sample.slice(0, sampleLength);
  });
}

function textOf(markup: string): string {
  const chapter = withoutSpans(withoutSpans(markup, /<script/gi, /<\/script>/gi), /<style/gi, /<\/style>/gi);
  return withoutSpans(chapter, /</g, />/g);
}

/** A space in the place of all that lies between the marks; one pass, however many marks are never closed. */
function withoutSpans(text: string, opening: RegExp, closing: RegExp): string {
  const kept: string[] = [];
  let at = 0;
  for (;;) {
    opening.lastIndex = at;
    const start = opening.exec(text);
    if (!start) break;
    closing.lastIndex = opening.lastIndex;
    if (!closing.exec(text)) break;
    kept.push(text.slice(at, start.index));
    at = closing.lastIndex;
  }
  return [...kept, text.slice(at)].join(' ');
}

function orElse<T>(value: T, read: () => T): T {
  try {
    return read();
  } catch {
    return value;
  }
}
