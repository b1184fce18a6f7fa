import type { RElement, RNode, RText } from './node_tree.ts';

/** Deeper elements give their content to the last one that is allowed. */
export const maxNesting = 256;

const noAttributes: Readonly<Record<string, string>> = Object.freeze({});

interface OpenElement extends RElement {
  readonly children: RNode[];
}

type Writable<T> = { -readonly [K in keyof T]: T[K] };

/** Builds a chapter's tree from a parser's events. */
export class TreeBuilder {
  private _root: OpenElement | undefined;
  private _current: OpenElement | undefined;
  private _depth = 0;

  get root(): RElement | undefined {
    return this._root;
  }

  open(name: string, attributes: Readonly<Record<string, string>>): void {
    this._depth++;
    if (this._depth > maxNesting || (this._root && !this._current)) return;
    const parent = this._current;
    const element: OpenElement = {
      kind: 'element',
      tag: localName(name),
      attributes: hasKeys(attributes) ? attributes : noAttributes,
      parent,
      children: [],
      cfiIndex: parent ? nextIndex(parent, 0) : 0,
    };
    if (parent) parent.children.push(element);
    else this._root = element;
    this._current = element;
  }

  close(): void {
    if (this._depth <= maxNesting && this._current) this._current = this._current.parent as OpenElement | undefined;
    this._depth--;
  }

  text(text: string): void {
    const parent = this._current;
    if (!parent || text === '') return;
    const last = parent.children.at(-1);
    // Comments and marked sections don't split a text: positions count what lies between two elements as one.
    if (last?.kind === 'text') (last as Writable<RText>).text += text;
    else parent.children.push({ kind: 'text', text, parent, cfiIndex: nextIndex(parent, 1) });
  }
}

/** Elements get the next even number, texts the next odd one. */
function nextIndex(parent: OpenElement, parity: 0 | 1): number {
  const before = parent.children.at(-1)?.cfiIndex ?? 0;
  return before + (before % 2 === parity ? 2 : 1);
}

function localName(name: string): string {
  return name.slice(name.lastIndexOf(':') + 1).toLowerCase();
}

function hasKeys(record: object): boolean {
  for (const _ in record) return true;
  return false;
}
