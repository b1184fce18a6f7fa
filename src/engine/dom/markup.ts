import { parseHtml } from './html_parser.ts';
import { descendants, type RElement, type RText } from './node_tree.ts';
import { decodeText } from './text_decoding.ts';
import { parseXml } from './xml_parser.ts';

/** The tree of a chapter or a table of contents. What isn't sound XML is read again as HTML. */
export function parseMarkup(text: string): RElement {
  const source = text.trimStart();
  try {
    return parseXml(source);
  } catch {
    return parseHtml(source);
  }
}

export function parseMarkupBytes(bytes: Uint8Array): RElement {
  return parseMarkup(decodeText(bytes));
}

/** All text below an element, as the file has it; a line break parts words. */
export function allText(element: RElement): string {
  let text = '';
  for (const node of descendants(element)) {
    if (node.kind === 'text') text += node.text;
    else if (node.tag === 'br') text += '\n';
  }
  return text;
}

/** The same with its white space collapsed. */
export function plainText(element: RElement): string {
  return allText(element).replace(/\s+/g, ' ').trim();
}

/** Nothing but white space that collapses. */
export function isBlank({ text }: RText): boolean {
  return !/[^ \t\n\r\f]/.test(text);
}

export function isEmpty({ children }: RElement): boolean {
  return children.every((child) => child.kind === 'text' && isBlank(child));
}

export function findElement(element: RElement, tag: string): RElement | undefined {
  for (const node of descendants(element)) if (node.kind === 'element' && node.tag === tag) return node;
  return undefined;
}

export function findElements(element: RElement, tag: string): RElement[] {
  return [...descendants(element)].filter((node): node is RElement => node.kind === 'element' && node.tag === tag);
}

export function* childElements(element: RElement, tag?: string): Generator<RElement> {
  for (const child of element.children) {
    if (child.kind === 'element' && (tag === undefined || child.tag === tag)) yield child;
  }
}

/** The language that an element names itself. */
export function ownLanguage({ attributes }: RElement): string | undefined {
  return attributes['xml:lang'] ?? attributes['lang'];
}

export function words(text: string | undefined): string[] {
  return text ? text.split(/\s+/).filter((word) => word !== '') : [];
}
