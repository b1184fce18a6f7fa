import { detectBookLanguage, normalizeBookLanguage } from '../../common/book_language.ts';
import { isDecodable, readImageSize, startsWith } from '../../common/image_size.ts';
import type { BookArchive } from '../../engine/book/book_archive.ts';
import type { ManifestItem, PackageDocument } from '../../engine/book/package_document.ts';
import { ResourceResolver } from '../../engine/book/resource_resolver.ts';
import { decodeText } from '../../engine/dom/text_decoding.ts';

export interface BookCoverFile {
  readonly bytes: Blob;
  readonly ext: 'png' | 'jpg' | 'webp';
}

const sampleLength = 12_000;

// None of the patterns in this file looks beyond the next "<": a hostile file would make them run for hours.
const pictureAddress = /<img\s(?:[^<>]*?\s)?src\s*=\s*(["'])([^<>]+?)\1/i;

/** The picture that the book names as its cover, when it is one that every device shows. */
export function readEpubCover(archive: BookArchive, book: PackageDocument): BookCoverFile | undefined {
  let file = archive.find(coverItem(book)?.path ?? '');
  if (file && /\.(xhtml|html?)$/i.test(file.name)) {
    const [, , address = ''] = pictureAddress.exec(decodeText(archive.read(file))) ?? [];
    file = archive.find(ResourceResolver.resolve(file.name, address));
  }
  return file && recognisePicture(archive.read(file));
}

function coverItem({ manifest, cover }: PackageDocument): ManifestItem | undefined {
  const items = [...manifest.entries()];
  const [, item] =
    items.find(([, { properties }]) => properties.includes('cover-image')) ??
    items.find(([id]) => id === cover) ??
    items.find(
      ([id, { path, mediaType }]) =>
        mediaType.startsWith('image/') && (id.toLowerCase() === 'cover' || /cover[^/]*$/i.test(path)),
    ) ??
    [];
  return item;
}

function recognisePicture(bytes: Uint8Array<ArrayBuffer>): BookCoverFile | undefined {
  const size = readImageSize(bytes);
  if (!size || !isDecodable(size)) return undefined;
  const cover = (ext: BookCoverFile['ext'], type: string) => ({ bytes: new Blob([bytes], { type }), ext });
  if (startsWith(bytes, 0, '\x89PNG')) return cover('png', 'image/png');
  if (startsWith(bytes, 0, '\xff\xd8\xff')) return cover('jpg', 'image/jpeg');
  if (startsWith(bytes, 0, 'RIFF')) return cover('webp', 'image/webp');
  return undefined;
}

/** The language that the book declares, else a guess from its text. */
export function languageForEpub(archive: BookArchive, book: PackageDocument): string {
  return normalizeBookLanguage(book.language) ?? detectBookLanguage(sampleEpubText(archive));
}

/** The first characters of the chapters' text, in the order of the archive. */
function sampleEpubText(archive: BookArchive): string {
  let sample = '';
  for (const name of archive.names) {
    if (/nav/i.test(name) || !/\.(xhtml|html?)$/i.test(name)) continue;
    sample += textOf(decodeText(archive.read(archive.get(name)!)));
    if (sample.length >= sampleLength) break;
  }
  return sample.slice(0, sampleLength);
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
