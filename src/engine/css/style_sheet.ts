import type { CssNode } from 'css-tree';
import { parseCss, unquote } from './css_tree.ts';
import { parseUrl, splitValue } from './css_values.ts';
import type { SpecifiedStyle } from './element_style.ts';
import { matchesMedia } from './media_query.ts';
import { parseDeclaration } from './properties.ts';
import { compileSelectors, type CompiledSelector } from './selector.ts';

/** What a block of declarations says, the important ones apart. */
export interface Declarations {
  readonly normal: SpecifiedStyle | undefined;
  readonly important: SpecifiedStyle | undefined;
}

export interface StyleRule extends Declarations {
  readonly selector: CompiledSelector;
}

export interface FontFaceRule {
  readonly family: string;
  readonly weight: number;
  readonly italic: boolean;
  /** As written, in the order of the author's preference. */
  readonly sources: readonly string[];
}

/** A style sheet with what holds on a phone; all else is left out. */
export interface StyleSheet {
  readonly imports: readonly string[];
  readonly rules: readonly StyleRule[];
  readonly fontFaces: readonly FontFaceRule[];
}

/** Values and selectors stay text until they are used: most of them never are. */
const rawParts = { parseValue: false, parseRulePrelude: false, parseAtrulePrelude: false, parseCustomProperty: false };

/** Prefixes that chapters and style sheets may name differently. */
const knownNamespaces = new Map([
  ['http://www.idpf.org/2007/ops', 'epub'],
  ['http://www.w3.org/1999/xlink', 'xlink'],
  ['http://www.w3.org/XML/1998/namespace', 'xml'],
]);

export function parseStyleSheet(text: string): StyleSheet {
  const imports: string[] = [];
  const rules: StyleRule[] = [];
  const fontFaces: FontFaceRule[] = [];
  const prefixes = new Map<string, string>();

  const visit = (nodes: Iterable<CssNode>) => {
    for (const node of nodes) {
      if (node.type === 'Rule') {
        const { normal, important } = readDeclarations(node.block.children);
        if (!normal && !important) continue;
        const selectors = compileSelectors(rawText(node.prelude), prefixes);
        for (const selector of selectors) rules.push({ selector, normal, important });
      } else if (node.type === 'Atrule') {
        const prelude = node.prelude ? rawText(node.prelude) : '';
        switch (node.name.toLowerCase()) {
          case 'media':
            if (node.block && matchesMedia(prelude)) visit(node.block.children);
            break;
          case 'supports':
            if (node.block && !/^\s*not\b/i.test(prelude)) visit(node.block.children);
            break;
          case 'import': {
            const url = parseUrl(prelude);
            const media = prelude.replace(/^\s*(?:url\([^)]*\)|"[^"]*"|'[^']*')/i, '');
            if (url && matchesMedia(media)) imports.push(url);
            break;
          }
          case 'namespace': {
            const [prefix, uri = ''] = splitValue(prelude);
            const known = knownNamespaces.get(parseUrl(uri) ?? '');
            if (prefix && known) prefixes.set(prefix, known);
            break;
          }
          case 'font-face': {
            const face = node.block && readFontFace(node.block.children);
            if (face) fontFaces.push(face);
            break;
          }
        }
      }
    }
  };
  const sheet = parseCss(text, rawParts);
  if (sheet.type === 'StyleSheet') visit(sheet.children);
  return { imports, rules, fontFaces };
}

/** The content of a style attribute. */
export function parseStyleAttribute(text: string): Declarations {
  const list = parseCss(text, { ...rawParts, context: 'declarationList' });
  return readDeclarations(list.type === 'DeclarationList' ? list.children : []);
}

function readDeclarations(nodes: Iterable<CssNode>): Declarations {
  let normal: SpecifiedStyle | undefined;
  let important: SpecifiedStyle | undefined;
  for (const node of nodes) {
    if (node.type !== 'Declaration') continue;
    const style = parseDeclaration(node.property, rawText(node.value));
    if (!style) continue;
    if (node.important) important = { ...important, ...style };
    else normal = { ...normal, ...style };
  }
  return { normal, important };
}

function readFontFace(nodes: Iterable<CssNode>): FontFaceRule | undefined {
  let family = '';
  let style: SpecifiedStyle = {};
  let sources: string[] = [];
  for (const node of nodes) {
    if (node.type !== 'Declaration') continue;
    const value = rawText(node.value).trim();
    const property = node.property.toLowerCase();
    if (property === 'font-family') family = unquote(value);
    else if (property === 'src') sources = splitValue(value, ',').flatMap(fontSource);
    else style = { ...style, ...parseDeclaration(property, value.split(' ')[0]!) };
  }
  if (family === '' || sources.length === 0) return undefined;
  return {
    family,
    weight: typeof style.fontWeight === 'number' ? style.fontWeight : 400,
    italic: style.italic === true,
    sources,
  };
}

function fontSource(part: string): string[] {
  const url = /^url\(/i.test(part) ? parseUrl(part) : undefined;
  return url === undefined ? [] : [url];
}

function rawText(node: CssNode): string {
  return node.type === 'Raw' ? node.value : '';
}
