import { clamp } from '../../common/clamp.ts';
import type { RDocument, RElement, RNode, RText } from '../dom/node_tree.ts';
import { Cfi, type CfiStep } from './cfi.ts';

/** A place in a section's tree. */
export interface DocumentPoint {
  readonly node: RNode;
  /** Into the raw text of a text node; 0 for an element. */
  readonly offset: number;
}

/** Turns places of one section into positions of the book and back. */
export class CfiMapper {
  readonly document: RDocument;
  readonly spineIndex: number;

  constructor(document: RDocument, spineIndex: number) {
    this.document = document;
    this.spineIndex = spineIndex;
  }

  /** The place that a position means, of a range its start. What no longer exists gives the nearest place before it. */
  resolve(cfi: Cfi): DocumentPoint {
    let node: RNode = this.document.root;
    let steps = cfi.start;
    const named = steps.findLastIndex(({ id }) => id !== undefined && this.document.byId(id));
    if (named >= 0) {
      node = this.document.byId(steps[named]!.id!)!;
      steps = steps.slice(named + 1);
    }
    for (const { index } of steps) {
      if (node.kind === 'text' || node.children.length === 0) break;
      const children: readonly RNode[] = node.children;
      const child: RNode = children.findLast((each) => each.cfiIndex <= index) ?? children[0]!;
      if (child.cfiIndex < index && child.kind === 'text') return { node: child, offset: child.text.length };
      node = child;
    }
    const offset = node.kind === 'text' ? Math.min(cfi.start.at(-1)?.offset ?? 0, node.text.length) : 0;
    return { node, offset };
  }

  /** A picture or an empty page has no text: its element names the place. */
  fromPoint(node: RNode, offset: number): string {
    return `epubcfi(${this._section}${Cfi.stepsToString(this._pathOf(node, offset))})`;
  }

  fromRange(startNode: RText, startOffset: number, endNode: RText, endOffset: number): string {
    const start = this._pathOf(startNode, startOffset);
    const end = this._pathOf(endNode, endOffset);
    let shared = 0;
    while (shared < Math.min(start.length, end.length) - 1 && start[shared]!.index === end[shared]!.index) shared++;
    const parts = [start.slice(0, shared), start.slice(shared), end.slice(shared)];
    return `epubcfi(${this._section}${parts.map(Cfi.stepsToString).join(',')})`;
  }

  private get _section(): string {
    return `/6/${2 * (this.spineIndex + 1)}!`;
  }

  /** Without ids: saved ranges are compared as text. */
  private _pathOf(node: RNode, offset: number): CfiStep[] {
    const path: CfiStep[] = [];
    let element: RElement | undefined = node.kind === 'element' ? node : node.parent;
    if (node.kind === 'text') {
      path.push({ index: node.cfiIndex, offset: clamp(offset, 0, node.text.length) });
    }
    while (element?.parent) {
      path.unshift({ index: element.cfiIndex });
      element = element.parent;
    }
    if (element !== this.document.root) throw new RangeError('The place is not of this section.');
    return path;
  }
}
