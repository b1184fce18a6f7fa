import { splitHref } from '../dom/links.ts';
import { childElements, findElement, findElements, parseMarkupBytes, plainText, words } from '../dom/markup.ts';
import type { RElement } from '../dom/node_tree.ts';
import type { BookArchive } from './book_archive.ts';
import { ResourceResolver } from './resource_resolver.ts';

export interface ManifestItem {
  /** Archive path, spelled as the archive does when it holds the file. */
  readonly path: string;
  /** It names a place within the file, as "file.xhtml#id" does. */
  readonly isPart: boolean;
  /** Lower case; empty when missing. */
  readonly mediaType: string;
  readonly properties: readonly string[];
  /** Id of the item to show in its place; empty for none. */
  readonly fallback: string;
}

/** A book's package document: what it says of itself, its files and their order. */
export interface PackageDocument {
  readonly title: string;
  readonly creator: string;
  readonly language: string;
  /** The book's identifier first, then any others. */
  readonly identifiers: readonly string[];
  readonly rtl: boolean;
  readonly prePaginated: boolean;
  readonly manifest: ReadonlyMap<string, ManifestItem>;
  readonly spine: readonly { readonly idref: string; readonly linear: boolean }[];
  /** Id of the older kind of contents. */
  readonly ncx: string;
  /** Id of the cover, as older books name it. */
  readonly cover: string;
}

export function readPackage(archive: BookArchive): PackageDocument | undefined {
  const path = packagePath(archive);
  const entry = path === undefined ? undefined : archive.find(path);
  if (!entry) return undefined;
  const root = parseMarkupBytes(archive.read(entry));
  const metadata = findElement(root, 'metadata') ?? root;
  const spine = findElement(root, 'spine');

  const manifest = new Map<string, ManifestItem>();
  for (const item of childElements(findElement(root, 'manifest') ?? root, 'item')) {
    // Without an id of its own, nothing may take it for what an empty reference means.
    const id = idOf(item.attributes['id']) || ` ${manifest.size}`;
    if (manifest.has(id)) continue;
    const href = item.attributes['href'] ?? '';
    const resolved = ResourceResolver.resolve(entry.name, href);
    manifest.set(id, {
      path: archive.find(resolved)?.name ?? resolved,
      isPart: Boolean(splitHref(href).fragment),
      mediaType: (item.attributes['media-type'] ?? '').trim().toLowerCase(),
      properties: words(item.attributes['properties']),
      fallback: idOf(item.attributes['fallback']),
    });
  }

  return {
    title: displayText(metadata, 'title'),
    creator: displayText(metadata, 'creator'),
    language: texts(metadata, 'language')[0] ?? '',
    identifiers: identifiers(root, metadata),
    rtl: spine?.attributes['page-progression-direction']?.trim() === 'rtl',
    prePaginated: isPrePaginated(metadata),
    manifest,
    spine: readSpine(spine),
    ncx: idOf(spine?.attributes['toc']),
    cover: idOf(findElements(metadata, 'meta').find(namesCover)?.attributes['content']),
  };
}

/** What the container names, else the first package document in the archive. */
function packagePath(archive: BookArchive): string | undefined {
  const container = archive.find('META-INF/container.xml');
  if (container) {
    for (const { attributes } of findElements(parseMarkupBytes(archive.read(container)), 'rootfile')) {
      // A container may offer the same book in other formats too.
      if (!/oebps-package/.test(attributes['media-type'] ?? 'oebps-package')) continue;
      const path = ResourceResolver.resolve('', attributes['full-path'] ?? '');
      if (archive.find(path)) return path;
    }
  }
  return [...archive.names].find((name) => name.toLowerCase().endsWith('.opf'));
}

function readSpine(spine: RElement | undefined): PackageDocument['spine'] {
  const items = [...childElements(spine ?? noElement, 'itemref')].map(({ attributes }) => ({
    idref: idOf(attributes['idref']),
    linear: attributes['linear']?.trim() !== 'no',
  }));
  // A book of which nothing is in reading order couldn't be read at all.
  return items.some((item) => item.linear) ? items : items.map((item) => ({ ...item, linear: true }));
}

const noElement: RElement = {
  kind: 'element',
  tag: '',
  attributes: {},
  parent: undefined,
  children: [],
  cfiIndex: 0,
};

/** Blanks around an id don't count. */
function idOf(text: string | undefined): string {
  return text?.trim() ?? '';
}

function namesCover({ attributes }: RElement): boolean {
  return attributes['name']?.toLowerCase() === 'cover' && Boolean(attributes['content']);
}

function isPrePaginated(metadata: RElement): boolean {
  for (const meta of findElements(metadata, 'meta')) {
    if (meta.attributes['property']?.trim() !== 'rendition:layout' || meta.attributes['refines']) continue;
    return plainText(meta) === 'pre-paginated';
  }
  return false;
}

function identifiers(root: RElement, metadata: RElement): string[] {
  const id = idOf((findElement(root, 'package') ?? root).attributes['unique-identifier']);
  const own: string[] = [];
  const others: string[] = [];
  for (const element of findElements(metadata, 'identifier')) {
    (idOf(element.attributes['id']) === id ? own : others).push(plainText(element));
  }
  return [...own, ...others];
}

/** The first text of its kind. One that the package calls right-to-left keeps its order in any surroundings. */
function displayText(metadata: RElement, tag: string): string {
  const element = findElements(metadata, tag).find((each) => plainText(each) !== '');
  if (!element) return '';
  let directed: RElement | undefined = element;
  while (directed && !directed.attributes['dir']) directed = directed.parent;
  const text = plainText(element);
  return directed?.attributes['dir'] === 'rtl' ? `\u2067${text}\u2069` : text;
}

function texts(metadata: RElement, tag: string): string[] {
  return findElements(metadata, tag)
    .map(plainText)
    .filter((text) => text !== '');
}
