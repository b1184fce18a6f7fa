import type { BlockBox, InlineText, ParagraphBox } from '../box/boxes.ts';
import type { RText } from './node_tree.ts';

/** The text of one paragraph, a table cell's included: its runs joined, before any text transform. */
export interface LeafBlock {
  readonly index: number;
  readonly text: string;
  readonly paragraph: ParagraphBox;
  readonly runs: readonly InlineText[];
  /** Where each run starts in `text`. */
  readonly runStarts: readonly number[];
  /** Index of the block box that shows it; for a cell, the table's. */
  readonly block: number;
  /** Set for a paragraph in a table. */
  readonly cell: { readonly row: number; readonly cell: number } | undefined;
}

/** All text of a section in reading order. Built from the boxes on both sides of the worker's border. */
export class SectionText {
  readonly leaves: readonly LeafBlock[];
  private _byNode: Map<RText, { leaf: number; run: number }[]> | undefined;

  constructor(leaves: readonly LeafBlock[]) {
    this.leaves = leaves;
  }

  static fromBoxes(boxes: readonly BlockBox[]): SectionText {
    const leaves: LeafBlock[] = [];
    const add = (paragraph: ParagraphBox, block: number, cell: LeafBlock['cell']) => {
      if (paragraph.leaf === undefined) return;
      const runs = paragraph.items.filter((item) => item.kind === 'text');
      const runStarts: number[] = [];
      let text = '';
      for (const run of runs) {
        runStarts.push(text.length);
        text += run.text;
      }
      leaves[paragraph.leaf] = { index: paragraph.leaf, text, paragraph, runs, runStarts, block, cell };
    };
    boxes.forEach((box, block) => {
      if (box.kind === 'paragraph') add(box, block, undefined);
      if (box.kind !== 'table') return;
      box.rows.forEach((row, r) => row.cells.forEach((cell, c) => add(cell.content, block, { row: r, cell: c })));
    });
    return new SectionText(leaves);
  }

  /** The runs that come from a text node, in reading order. */
  runsOf(node: RText): readonly { readonly leaf: number; readonly run: number }[] {
    if (!this._byNode) {
      this._byNode = new Map();
      for (const leaf of this.leaves) {
        leaf.runs.forEach((run, i) => {
          if (run.rawStart < 0) return;
          const known = this._byNode!.get(run.node);
          if (known) known.push({ leaf: leaf.index, run: i });
          else this._byNode!.set(run.node, [{ leaf: leaf.index, run: i }]);
        });
      }
    }
    return this._byNode.get(node) ?? [];
  }
}
