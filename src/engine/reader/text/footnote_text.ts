import type { RElement, RNode } from '../../dom/node_tree.ts';

/** Elements that stand within a line: their text belongs to the word around them. */
const inline = new Set(
  (
    'a abbr b bdi bdo big cite code data del dfn em font i ins kbd label mark q rb rp rt rtc ruby s samp small span ' +
    'strike strong sub sup time tt u var wbr'
  ).split(' '),
);
const silent = new Set(['script', 'style', 'title']);

/** What an element says in one line; it may be hidden on its page. Undefined when it says nothing. */
export function footnoteTextOf(element: RElement): string | undefined {
  const text = textOf(element).replaceAll('\u00ad', '').replace(/\s+/gu, ' ').trim();
  return text || undefined;
}

function textOf(node: RNode): string {
  if (node.kind === 'text') return node.text;
  if (silent.has(node.tag)) return '';
  const text = node.children.map(textOf).join('');
  return inline.has(node.tag) ? text : ` ${text} `;
}
