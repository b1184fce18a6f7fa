import { defaultTreeAdapter, parse, type DefaultTreeAdapterTypes } from 'parse5';
import type { RElement } from './node_tree.ts';
import { maxNesting, TreeBuilder } from './tree_builder.ts';

/** Elements that HTML closes by itself. */
const voidTags = new Set([
  'area',
  'base',
  'br',
  'col',
  'embed',
  'hr',
  'img',
  'input',
  'link',
  'meta',
  'param',
  'source',
  'track',
  'wbr',
]);

/** The tree that browsers make of a broken chapter; of one that would take unreasonably long, its paragraphs. */
export function parseHtml(text: string): RElement {
  const source = htmlSource(text);
  try {
    return treeOf(source);
  } catch {
    return treeOf(withoutStructure(source));
  }
}

function treeOf(source: string): RElement {
  const builder = new TreeBuilder();
  const document = parse(source, { scriptingEnabled: false, treeAdapter: boundedAdapter(source.length) });
  for (const node of document.childNodes) if ('tagName' in node) copy(node, builder);
  if (!builder.root) throw new Error('no element in the document');
  return builder.root;
}

function copy(element: DefaultTreeAdapterTypes.Element, builder: TreeBuilder): void {
  const attributes: Record<string, string> = {};
  for (const { prefix, name, value } of element.attrs) attributes[prefix ? `${prefix}:${name}` : name] = value;
  builder.open(element.tagName, attributes);
  for (const child of element.childNodes) {
    if ('tagName' in child) copy(child, builder);
    else if (child.nodeName === '#text') builder.text((child as DefaultTreeAdapterTypes.TextNode).value);
  }
  builder.close();
}

const shortForm = /<([a-z][^\s<>/]*)(?=[\s/])([^<>]*)\/>/gi;

/** XML's short forms written out: HTML would leave `<a/>` open and drop marked sections. */
function htmlSource(text: string): string {
  return withoutMarkedSections(withoutDeclarations(text)).replace(shortForm, (whole, name: string, rest: string) =>
    voidTags.has(name.toLowerCase()) ? whole : `<${name}${rest}></${name}>`,
  );
}

/** HTML ends a document type at the first ">" of its own declarations, and shows the rest of them as text. */
function withoutDeclarations(text: string): string {
  const declarations = /(<!DOCTYPE[^[>]*)\[[^]*?\]\s*>/iy;
  declarations.lastIndex = Math.max(0, text.search(/<!DOCTYPE/i));
  return text.replace(declarations, '$1>');
}

function withoutMarkedSections(text: string): string {
  const parts: string[] = [];
  let at = 0;
  for (;;) {
    const start = text.indexOf('<![CDATA[', at);
    const end = start < 0 ? -1 : text.indexOf(']]>', start);
    if (end < 0) break;
    parts.push(
      text.slice(at, start),
      text
        .slice(start + 9, end)
        .replaceAll('&', '&amp;')
        .replaceAll('<', '&lt;'),
    );
    at = end + 3;
  }
  return parts.length === 0 ? text : parts.join('') + text.slice(at);
}

const inlineTag = /<\/?(?:a|b|big|code|em|font|i|ins|s|small|span|strong|sub|sup|tt|u)\b[^<>]*>/gi;
const otherTags = /(?:<\/?(?!(?:html|head|title|style|script|body|img|br)\b)[a-z][^<>]*>\s*)+/gi;

/** The chapter's paragraphs, lines and pictures without what surrounds them. */
function withoutStructure(source: string): string {
  return source.replace(inlineTag, '').replace(otherTags, '<p>');
}

/**
 * Unclosed tags make the parser search ever deeper and repeat their formatting in every paragraph. Real chapters stay
 * far below these bounds.
 */
function boundedAdapter(sourceLength: number): typeof defaultTreeAdapter {
  let open = 0;
  let made = 0;
  return {
    ...defaultTreeAdapter,
    createElement(name, namespace, attributes) {
      if (++made > 10_000 + sourceLength) throw new Error('the markup repeats itself without end');
      return defaultTreeAdapter.createElement(name, namespace, attributes);
    },
    onItemPush() {
      if (++open > 2 * maxNesting) throw new Error('elements are nested too deeply');
    },
    onItemPop() {
      open--;
    },
  };
}
