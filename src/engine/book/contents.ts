import { splitHref } from '../dom/links.ts';
import {
  childElements,
  findElement,
  findElements,
  parseMarkup,
  parseMarkupBytes,
  plainText,
  words,
} from '../dom/markup.ts';
import { descendants, type RElement } from '../dom/node_tree.ts';
import { decodeText } from '../dom/text_decoding.ts';
import type { BookArchive } from './book_archive.ts';
import type { SpineItem, TocEntry } from './book_info.ts';
import type { ManifestItem, PackageDocument } from './package_document.ts';
import { ResourceResolver } from './resource_resolver.ts';

interface Heading {
  readonly label: string;
  readonly href: string;
  readonly depth: number;
}

/** The book's contents: its navigation document, else the older kind, else one entry a section. */
export function readContents(
  archive: BookArchive,
  book: PackageDocument,
  spine: readonly SpineItem[],
  shownPath: (path: string) => string,
): TocEntry[] {
  const items = [...book.manifest.values()];
  const navigation = items.find((item) => item.properties.includes('nav'));
  const ncx = book.manifest.get(book.ncx) ?? items.find((item) => item.mediaType === 'application/x-dtbncx+xml');

  const sections = new Set(spine.map(({ href }) => href));
  for (const [item, read] of [
    [navigation, readNavigation],
    [ncx, readNcx],
  ] as const) {
    const headings = item ? readDocument(archive, item, read) : [];
    const entries = headings.map(({ label, href, depth }, id) => {
      const { path } = splitHref(href);
      return { id, label, href: shownPath(archive.find(path)?.name ?? path) + href.slice(path.length), depth };
    });
    if (entries.some(({ href }) => sections.has(splitHref(href).path))) return entries;
  }
  // A file may stand in the reading order any number of times.
  const labels = new Map<string, string>();
  return spine.map(({ index, href }) => {
    if (!labels.has(href)) labels.set(href, sectionLabel(archive, href));
    return { id: index, label: labels.get(href)!, href, depth: 0 };
  });
}

/** Empty when the document is missing or damaged: the next kind of contents takes its place. */
function readDocument(archive: BookArchive, item: ManifestItem, read: (root: RElement) => Heading[]): Heading[] {
  const entry = archive.find(item.path);
  if (!entry) return [];
  try {
    const headings = read(parseMarkupBytes(archive.read(entry)));
    return headings.map((heading) => ({ ...heading, href: resolveLink(entry.name, heading.href) }));
  } catch {
    return [];
  }
}

function resolveLink(base: string, href: string): string {
  const path = ResourceResolver.resolve(base, href);
  const fragment = href.slice(splitHref(href).path.length);
  return path === href || fragment === '' ? path : (path || base) + fragment;
}

function readNavigation(root: RElement): Heading[] {
  const navs = findElements(root, 'nav');
  const nav =
    navs.find((node) => words(node.attributes['epub:type']).includes('toc')) ??
    navs.find((node) => node.attributes['role'] === 'doc-toc') ??
    navs.find((node) => node.attributes['epub:type'] === undefined);
  const headings: Heading[] = [];
  if (nav) readLists(nav, 0, headings);
  return headings;
}

/** Reads the lists in an element, but for those inside others. */
function readLists(parent: RElement, depth: number, headings: Heading[]): void {
  for (const child of childElements(parent)) {
    if (!isList(child)) readLists(child, depth, headings);
    else for (const item of childElements(child, 'li')) readItem(item, depth, headings);
  }
}

function readItem(item: RElement, depth: number, headings: Heading[]): void {
  const own = withoutLists(item);
  const link = findElement(own, 'a');
  const below = () => readLists(item, depth + 1, headings);
  addHeading(headings, labelOf(link ?? own), link?.attributes['href'], depth, below);
}

function withoutLists(element: RElement): RElement {
  const children = element.children.flatMap((child) => {
    if (child.kind === 'text') return child;
    return isList(child) ? [] : withoutLists(child);
  });
  return { ...element, children };
}

function isList({ tag }: RElement): boolean {
  return tag === 'ol' || tag === 'ul';
}

/** A heading without a link of its own leads to the first one below it. */
function addHeading(
  headings: Heading[],
  label: string,
  href: string | undefined,
  depth: number,
  addBelow: () => void,
): void {
  const at = headings.push({ label, href: href ?? '', depth });
  addBelow();
  for (let i = at; href === undefined && i < headings.length; i++) {
    if (headings[i]!.href === '') continue;
    headings[at - 1] = { label, href: headings[i]!.href, depth };
    break;
  }
}

/** A picture's own words stand for it. */
function labelOf(element: RElement): string {
  const text = plainText(element);
  if (text !== '') return text;
  for (const node of [element, ...descendants(element)]) {
    if (node.kind !== 'element') continue;
    const words = node.attributes['alt']?.trim() || node.attributes['title']?.trim();
    if (words) return words;
  }
  return '';
}

function readNcx(root: RElement): Heading[] {
  const map = findElement(root, 'navmap');
  const headings: Heading[] = [];
  if (map) readPoints(map, 0, headings);
  return headings;
}

function readPoints(parent: RElement, depth: number, headings: Heading[]): void {
  for (const point of childElements(parent, 'navpoint')) {
    const label = findElement(point, 'navlabel');
    const href = [...childElements(point, 'content')][0]?.attributes['src'];
    addHeading(headings, label ? plainText(label) : '', href, depth, () => readPoints(point, depth + 1, headings));
  }
}

/** The section's first heading, else its title. Reads no further than it must: this runs over the whole book. */
function sectionLabel(archive: BookArchive, path: string): string {
  const entry = archive.find(path);
  if (!entry) return '';
  let text: string;
  try {
    text = decodeText(archive.read(entry));
  } catch {
    return '';
  }
  return elementText(text, /<(h[1-6])\b[^<>]*>/i) || elementText(text, /<(title)\b[^<>]*>/i);
}

function elementText(source: string, start: RegExp): string {
  const match = start.exec(source);
  if (!match) return '';
  const from = match.index + match[0].length;
  const end = source
    .slice(from, from + 4096)
    .toLowerCase()
    .indexOf(`</${match[1]!.toLowerCase()}`);
  if (end < 0) return '';
  return plainText(parseMarkup(`<p>${source.slice(from, from + end)}</p>`));
}
