import { FormatError } from '../../common/errors.ts';
import type { BookArchive } from '../../engine/book/book_archive.ts';
import { fontObfuscations } from '../../engine/book/font_obfuscation.ts';
import type { PackageDocument } from '../../engine/book/package_document.ts';
import { findElements } from '../../engine/dom/markup.ts';
import type { RElement } from '../../engine/dom/node_tree.ts';
import { parseXml } from '../../engine/dom/xml_parser.ts';

const largestList = 1 << 20;
const fontTypes = /^(font\/|application\/font-|application\/x-font|application\/vnd\.ms-opentype$)/;
const fontExtensions = /\.(ttf|otf|ttc|woff2?)$/i;

/**
 * Refuses a book that holds anything encrypted but scrambled fonts, which the reader can put right. A book whose
 * protection can't be understood counts as protected.
 */
export function checkEpubFontObfuscationOnly(archive: BookArchive, book: PackageDocument): void {
  const list = archive.get('META-INF/encryption.xml');
  if (list && !(list.size <= largestList && listsOnlyFonts(archive, archive.read(list), book))) {
    throw new FormatError('这本 EPUB 受版权保护（DRM），暂不支持');
  }
}

function listsOnlyFonts(archive: BookArchive, list: Uint8Array, { manifest }: PackageDocument): boolean {
  if (archive.get('META-INF/rights.xml')) return false;
  let root;
  try {
    root = parseXml(new TextDecoder().decode(list));
  } catch {
    return false;
  }
  const encrypted = findElements(root, 'encrypteddata');
  if (encrypted.length === 0 || findElements(root, 'encryptedkey').length > 0) return false;

  const mediaTypes = new Map([...manifest.values()].map(({ path, mediaType }) => [path, mediaType]));
  const seen = new Set<string>();
  return encrypted.every((data) => {
    const algorithm = firstAttribute(data, 'encryptionmethod', 'Algorithm');
    const path = containedPath(firstAttribute(data, 'cipherreference', 'URI') ?? '');
    if (!fontObfuscations.has(algorithm ?? '')) return false;
    if (path === undefined || seen.has(path) || !archive.get(path)) return false;
    seen.add(path);
    return isFont(path, mediaTypes.get(path));
  });
}

/** The file that a reference names, seen from the archive's root; undefined when it points anywhere else. */
function containedPath(reference: string): string | undefined {
  let path = reference.trim();
  if (/[#?]/.test(path)) return undefined;
  try {
    path = decodeURIComponent(path).replaceAll('\\', '/');
  } catch {
    return undefined;
  }
  if (path.startsWith('/') || path.includes(':')) return undefined;
  const kept: string[] = [];
  for (const segment of path.split('/')) {
    if (segment === '..') {
      if (kept.pop() === undefined) return undefined;
    } else if (segment !== '' && segment !== '.') {
      kept.push(segment);
    }
  }
  return kept.length > 0 ? kept.join('/') : undefined;
}

/** A type wins over the name: a picture that is called "a.ttf" stays a picture. */
function isFont(path: string, mediaType: string | undefined): boolean {
  return mediaType ? fontTypes.test(mediaType) : fontExtensions.test(path);
}

/** The attribute of the first such element that has it. */
function firstAttribute(parent: RElement, tag: string, name: string): string | undefined {
  return findElements(parent, tag).find(({ attributes }) => attributes[name])?.attributes[name];
}
