import type { RElement, RNode } from '../../dom/node_tree.ts';

/** Elements that stand within a line: their text belongs to the word around them. */
const inline = new Set(
  (
    'a abbr b bdi bdo big cite code data del dfn em font i ins kbd label mark q rb rp rt rtc ruby s samp small span ' +
    'strike strong sub sup time tt u var wbr'
  ).split(' '),
);
/** Elements that begin a text of their own. */
const blocks = new Set(
  (
    'address article aside blockquote body dd details div dl dt figure footer h1 h2 h3 h4 h5 h6 header hr li ol p pre ' +
    'section table td th ul'
  ).split(' '),
);
const silent = new Set(['script', 'style', 'title']);
const letter = /\p{L}/u;
const word = /\p{L}{2}/u;

interface Line {
  text: string;
  /** The blocks and named elements that begin on it. */
  readonly begun: RElement[];
}

/** What the note at an element says in one line; it may be hidden on its page. Undefined when it says nothing. */
export function footnoteTextOf(element: RElement): string | undefined {
  const own = joined(linesOf(element));
  const isNumber = inline.has(element.tag) && (element.tag === 'a' || !word.test(own));
  return (isNumber ? noteAt(element) : withNext(own, element)) || undefined;
}

/** Some notes are named at their number. A block may hold several, each on a line of its own. */
function noteAt(number: RElement): string | undefined {
  let block = number.parent;
  while (block && !blocks.has(block.tag)) block = block.parent;
  if (!block) return undefined;
  const lines = linesOf(block);
  const start = lines.findIndex(({ begun }) => begun.includes(number));
  const end = lines.findIndex(({ begun }, i) => i > start && begun.length > 0);
  const text = end < 0 ? withNext(joined(lines.slice(start)), block) : joined(lines.slice(start, end));
  return word.test(text) ? text : undefined;
}

/** A number may have a paragraph or a cell of its own: its note is the next one, if that has no name itself. */
function withNext(number: string, block: RElement): string {
  if (number === '' || letter.test(number)) return number;
  const siblings = block.parent?.children ?? [];
  const next = siblings.slice(siblings.indexOf(block) + 1).find((node) => node.kind === 'element');
  return next && nameOf(next) === undefined ? `${number} ${joined(linesOf(next))}`.trim() : number;
}

function nameOf({ attributes }: RElement): string | undefined {
  return attributes['id'] ?? attributes['name'];
}

/** Fills `lines` with the text of a node. */
function linesOf(node: RNode, lines: Line[] = [{ text: '', begun: [] }]): readonly Line[] {
  if (node.kind === 'text') {
    lines.at(-1)!.text += node.text;
  } else if (!silent.has(node.tag)) {
    const isApart = !inline.has(node.tag);
    if (isApart) lines.push({ text: '', begun: [] });
    if (blocks.has(node.tag) || nameOf(node) !== undefined) lines.at(-1)!.begun.push(node);
    for (const child of node.children) linesOf(child, lines);
    if (isApart) lines.push({ text: '', begun: [] });
  }
  return lines;
}

function joined(lines: readonly Line[]): string {
  const text = lines.map((line) => line.text).join(' ');
  return text.replaceAll('\u00ad', '').replace(/\s+/gu, ' ').trim();
}
