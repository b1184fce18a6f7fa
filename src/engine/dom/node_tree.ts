/** A chapter's tree as plain data, so that it can be posted from the worker to the page. */
export interface RElement {
  readonly kind: 'element';
  /** Lower case, without a prefix. */
  readonly tag: string;
  /** Only "id", "lang" and "xml:lang" reach the page. */
  readonly attributes: Readonly<Record<string, string>>;
  readonly parent: RElement | undefined;
  readonly children: readonly RNode[];
  /** Even: the step that a position takes to this child. */
  readonly cfiIndex: number;
}

export interface RText {
  readonly kind: 'text';
  /** Raw text as the file has it, entities resolved. Offsets into it count UTF-16 units. */
  readonly text: string;
  readonly parent: RElement;
  /** Odd: the step that a position takes to this child. */
  readonly cfiIndex: number;
}

export type RNode = RElement | RText;

/** Every node below the element in document order. */
export function* descendants(element: RElement): Generator<RNode> {
  // One generator a level would make every step as slow as the tree is deep.
  const left = [...element.children].reverse();
  for (let node = left.pop(); node; node = left.pop()) {
    yield node;
    if (node.kind === 'element') for (let i = node.children.length - 1; i >= 0; i--) left.push(node.children[i]!);
  }
}

/** The child that a position's step leads to. */
export function childAt(element: RElement, cfiIndex: number): RNode | undefined {
  const { children } = element;
  let low = 0;
  let high = children.length - 1;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (children[middle]!.cfiIndex < cfiIndex) low = middle + 1;
    else high = middle;
  }
  return children[low]?.cfiIndex === cfiIndex ? children[low] : undefined;
}

/** A chapter's tree with its ids. Built anew on each side of the worker's border. */
export class RDocument {
  readonly root: RElement;
  private _ids: Map<string, RElement> | undefined;

  constructor(root: RElement) {
    this.root = root;
  }

  /** The first element with that id in document order. */
  byId(id: string): RElement | undefined {
    if (!this._ids) {
      this._ids = new Map();
      const first = this.root.attributes['id'];
      if (first !== undefined) this._ids.set(first, this.root);
      for (const node of descendants(this.root)) {
        if (node.kind !== 'element') continue;
        const own = node.attributes['id'];
        if (own !== undefined && !this._ids.has(own)) this._ids.set(own, node);
      }
    }
    return this._ids.get(id);
  }
}
