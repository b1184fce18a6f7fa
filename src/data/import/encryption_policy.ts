import { FormatError } from '../../common/errors.ts';
import { fontObfuscations } from '../../engine/book/font_obfuscation.ts';
import { ResourceResolver } from '../../engine/book/resource_resolver.ts';
import { descendants, type RElement } from '../../engine/dom/node_tree.ts';
import { parseXml } from '../../engine/dom/xml_parser.ts';
import type { ArchiveFiles } from './archive_files.ts';

const largestList = 1 << 20;
const fontTypes = /^(font\/|application\/font-|application\/x-font|application\/vnd\.ms-opentype$)/;
const fontExtensions = /\.(ttf|otf|ttc|woff2?)$/i;

/**
 * Refuses a book that holds anything encrypted but scrambled fonts, which the reader can put right. A book whose
 * protection can't be understood counts as protected.
 */
export function checkEpubFontObfuscationOnly(archive: ArchiveFiles): void {
  const list = archive.named('META-INF/encryption.xml');
  if (list && !(list.size <= largestList && listsOnlyFonts(archive))) {
    throw new FormatError('这本 EPUB 受版权保护（DRM），暂不支持');
  }
}

function listsOnlyFonts(archive: ArchiveFiles): boolean {
  if (archive.named('META-INF/rights.xml')) return false;
  let list;
  try {
    list = elementsOf(readXml(archive, 'META-INF/encryption.xml'));
  } catch {
    return false;
  }
  const encrypted = list.filter(({ tag }) => tag === 'encrypteddata');
  if (encrypted.length === 0 || list.some(({ tag }) => tag === 'encryptedkey')) return false;

  const mediaTypes = manifestMediaTypes(archive);
  const seen = new Set<string>();
  return encrypted.every((data) => {
    const algorithm = firstAttribute(data, 'encryptionmethod', 'Algorithm');
    const path = containedPath(firstAttribute(data, 'cipherreference', 'URI') ?? '');
    if (!fontObfuscations.has(algorithm ?? '')) return false;
    if (path === undefined || seen.has(path) || !archive.named(path)) return false;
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

/** Archive path to media type; empty when the package document can't be read. */
function manifestMediaTypes(archive: ArchiveFiles): ReadonlyMap<string, string> {
  try {
    const path = packagePath(archive);
    const items = elementsOf(readXml(archive, path)).filter(({ tag }) => tag === 'item');
    return new Map(
      items.map(({ attributes }) => [
        ResourceResolver.resolve(path, attributes['href'] ?? ''),
        (attributes['media-type'] ?? '').trim().toLowerCase(),
      ]),
    );
  } catch {
    return new Map();
  }
}

function packagePath(archive: ArchiveFiles): string {
  const container = archive.named('META-INF/container.xml') && readXml(archive, 'META-INF/container.xml');
  const path = container && firstAttribute(container, 'rootfile', 'full-path');
  return path || archive.entries.find(({ name }) => name.toLowerCase().endsWith('.opf'))!.name;
}

/** A type wins over the name: a picture that is called "a.ttf" stays a picture. */
function isFont(path: string, mediaType: string | undefined): boolean {
  return mediaType ? fontTypes.test(mediaType) : fontExtensions.test(path);
}

function readXml(archive: ArchiveFiles, name: string): RElement {
  return parseXml(archive.text(archive.named(name))!);
}

function elementsOf(root: RElement): readonly RElement[] {
  return [root, ...[...descendants(root)].filter((node): node is RElement => node.kind === 'element')];
}

/** The attribute of the first such element that has it. */
function firstAttribute(parent: RElement, tag: string, name: string): string | undefined {
  return elementsOf(parent).find((element) => element.tag === tag && element.attributes[name])?.attributes[name];
}
