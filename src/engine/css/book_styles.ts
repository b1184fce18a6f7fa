import type { EmbeddedFontFace } from '../book/section_model.ts';
import { allText, words } from '../dom/markup.ts';
import { descendants, type RElement } from '../dom/node_tree.ts';
import { Cascade } from './cascade.ts';
import { defaultStyles } from './default_styles.ts';
import { matchesMedia } from './media_query.ts';
import { parseStyleSheet, type FontFaceRule, type StyleSheet } from './style_sheet.ts';

/** A book's files as style sheets see them. */
export interface StyleFiles {
  /** Undefined for a missing or damaged file. */
  readText(path: string): string | undefined;
  /** The archive path that a reference leads to; undefined when there is no such file. */
  find(base: string, href: string): string | undefined;
}

export interface SectionStyles {
  readonly cascade: Cascade;
  readonly fontFaces: readonly EmbeddedFontFace[];
}

interface LocatedSheet {
  readonly path: string;
  readonly sheet: StyleSheet;
}

/** Read as soon as the code is loaded, while the worker still waits for a book. */
const defaults = parseStyleSheet(defaultStyles);

/** Most chapters share their style sheets; a few sets serve those that don't. */
const keptSets = 8;
const maxSheets = 200;

/** The style sheets of a book, each read once. */
export class BookStyles {
  private readonly _files: StyleFiles;
  private readonly _sheets = new Map<string, StyleSheet>();
  private readonly _sets = new Map<string, SectionStyles>();

  constructor(files: StyleFiles) {
    this._files = files;
  }

  /** The styles of the section at `path`, from its links and its own style elements. */
  of(root: RElement, path: string): SectionStyles {
    const parts = sheetsIn(root);
    const key = JSON.stringify([parts, path.slice(0, path.lastIndexOf('/') + 1)]);
    const known = this._sets.get(key);
    if (known) return known;

    const sheets: LocatedSheet[] = [];
    const seen = new Set<string>();
    for (const part of parts) {
      if ('href' in part) this._addFile(path, part.href, seen, sheets);
      else this._add({ path, sheet: parseSafely(part.text) }, seen, sheets);
    }
    const styles: SectionStyles = {
      cascade: new Cascade(
        defaults,
        sheets.map(({ sheet }) => sheet),
      ),
      fontFaces: sheets.flatMap((each) => each.sheet.fontFaces.flatMap((face) => this._locate(face, each.path) ?? [])),
    };
    this._sets.set(key, styles);
    if (this._sets.size > keptSets) this._sets.delete(this._sets.keys().next().value!);
    return styles;
  }

  /** What a sheet imports comes before its own rules. */
  private _add(located: LocatedSheet, seen: Set<string>, sheets: LocatedSheet[]): void {
    for (const href of located.sheet.imports) this._addFile(located.path, href, seen, sheets);
    sheets.push(located);
  }

  private _addFile(base: string, href: string, seen: Set<string>, sheets: LocatedSheet[]): void {
    const path = this._files.find(base, href);
    if (path === undefined || seen.has(path) || seen.size >= maxSheets) return;
    seen.add(path);
    let sheet = this._sheets.get(path);
    if (!sheet) this._sheets.set(path, (sheet = parseSafely(this._files.readText(path) ?? '')));
    this._add({ path, sheet }, seen, sheets);
  }

  /** Plain fonts are preferred to packed ones, which not every text engine reads. */
  private _locate(face: FontFaceRule, base: string): EmbeddedFontFace | undefined {
    const paths = face.sources.flatMap((source) => this._files.find(base, source) ?? []);
    const path = paths.find((each) => !/\.woff2?$/i.test(each)) ?? paths[0];
    return path === undefined ? undefined : { family: face.family, path, weight: face.weight, italic: face.italic };
  }
}

function sheetsIn(root: RElement): ({ href: string } | { text: string })[] {
  const found: ({ href: string } | { text: string })[] = [];
  for (const node of descendants(root)) {
    if (node.kind !== 'element' || (node.tag !== 'link' && node.tag !== 'style')) continue;
    const { rel, href, media = '' } = node.attributes;
    const kinds = words(rel?.toLowerCase());
    if (!matchesMedia(media)) continue;
    if (node.tag === 'style') found.push({ text: allText(node) });
    else if (href && kinds.includes('stylesheet') && !kinds.includes('alternate')) found.push({ href });
  }
  return found;
}

/** A sheet that breaks the parser says nothing; the chapter is still read. */
function parseSafely(text: string): StyleSheet {
  try {
    return parseStyleSheet(text);
  } catch {
    return { imports: [], rules: [], fontFaces: [] };
  }
}
