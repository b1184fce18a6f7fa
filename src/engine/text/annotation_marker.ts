import type { BlockBox, InlineText, ParagraphBox, TableBox } from '../box/boxes.ts';
import type { Cfi, CfiStep } from '../cfi/cfi.ts';
import { rawOffsetAt, type TextPoint } from '../cfi/position_in_doc.ts';
import { childAt, descendants, type RDocument, type RNode, type RText } from '../dom/node_tree.ts';

/** Offsets into a block's text; the end is not part of it. */
export interface BlockRange {
  readonly start: number;
  readonly end: number;
  /** In a table, the leaf of the cell whose text it is. */
  readonly cell?: number | undefined;
}

/** By block index: sorted, and joined where they touch. */
export type AnnotationRanges = ReadonlyMap<number, readonly BlockRange[]>;

interface LaidOutBoxes {
  readonly sectionIndex: number;
  readonly blocks: readonly { readonly index: number; readonly box: BlockBox }[];
}

/** An annotation by the place of its text nodes in the document. */
interface RawRange {
  readonly first: number;
  readonly start: number;
  readonly last: number;
  readonly end: number;
}

/** Finds the text that saved excerpts and notes cover in a laid-out section. */
export class AnnotationMarker {
  /** Positions that are no range, of another section or no longer in the text are left out. */
  static markLayout(layout: LaidOutBoxes, document: RDocument, cfis: readonly Cfi[]): AnnotationRanges {
    const marks = new Map<number, readonly BlockRange[]>();
    const ordinals = new Map<RText, number>();
    for (const node of descendants(document.root)) {
      if (node.kind === 'text') ordinals.set(node, ordinals.size);
    }
    const ranges = cfis
      .filter((cfi) => cfi.spineIndex === layout.sectionIndex)
      .map((cfi) => rawRange(document, ordinals, cfi))
      .filter((range) => range !== undefined);
    if (ranges.length === 0) return marks;

    const coveredIn = (box: ParagraphBox) => AnnotationMarker.mergeRanges(coveredText(box, ordinals, ranges));
    const coveredInCells = ({ rows }: TableBox) =>
      rows
        .flatMap(({ cells }) => cells)
        .flatMap(({ content }) => coveredIn(content).map((range) => ({ ...range, cell: content.leaf })));
    for (const { index, box } of layout.blocks) {
      const covered = box.kind === 'paragraph' ? coveredIn(box) : box.kind === 'table' ? coveredInCells(box) : [];
      if (covered.length > 0) marks.set(index, covered);
    }
    return marks;
  }

  /** The place in a text node that a path means exactly; near ones don't count. */
  static resolvePoint(document: RDocument, steps: readonly CfiStep[]): TextPoint | undefined {
    let node: RNode = document.root;
    for (const [i, step] of steps.entries()) {
      if (node.kind === 'text' || (step.offset !== undefined && i < steps.length - 1)) return undefined;
      const child: RNode | undefined = childAt(node, step.index);
      if (!child) return undefined;
      if (step.id !== undefined && !(child.kind === 'element' && step.id && child.attributes['id'] === step.id)) {
        return undefined;
      }
      node = child;
    }
    const offset = steps.at(-1)?.offset;
    if (node.kind !== 'text' || offset === undefined || offset < 0 || offset > node.text.length) return undefined;
    return { node, offset };
  }

  static mergeRanges(ranges: readonly BlockRange[]): readonly BlockRange[] {
    const merged: BlockRange[] = [];
    for (const range of ranges.toSorted((a, b) => a.start - b.start)) {
      const last = merged.at(-1);
      if (!last || range.start > last.end) merged.push(range);
      else if (range.end > last.end) merged[merged.length - 1] = { start: last.start, end: range.end };
    }
    return merged;
  }
}

function rawRange(document: RDocument, ordinals: ReadonlyMap<RText, number>, cfi: Cfi): RawRange | undefined {
  const start = cfi.end && AnnotationMarker.resolvePoint(document, cfi.start);
  const end = cfi.end && AnnotationMarker.resolvePoint(document, cfi.end);
  if (!start || !end) return undefined;
  const first = ordinals.get(start.node)!;
  const last = ordinals.get(end.node)!;
  if (last < first || (last === first && start.offset >= end.offset)) return undefined;
  return { first, start: start.offset, last, end: end.offset };
}

function coveredText(
  box: ParagraphBox,
  ordinals: ReadonlyMap<RText, number>,
  ranges: readonly RawRange[],
): readonly BlockRange[] {
  const covered: BlockRange[] = [];
  let runStart = 0;
  for (const item of box.items) {
    if (item.kind !== 'text') continue;
    const node = item.rawStart < 0 ? undefined : ordinals.get(item.node);
    for (const range of node === undefined ? [] : ranges) {
      if (node! < range.first || node! > range.last) continue;
      const low = node === range.first ? range.start : 0;
      const high = node === range.last ? range.end : item.node.text.length;
      const part = coveredCharacters(item, low, high);
      if (part) covered.push({ start: runStart + part.start, end: runStart + part.end });
    }
    runStart += item.text.length;
  }
  return covered;
}

/** The run's characters that come from the raw text between `low` and `high`. */
function coveredCharacters(run: InlineText, low: number, high: number): BlockRange | undefined {
  let start = 0;
  let end = run.text.length;
  while (start < end && rawOffsetAt(run, start + 1) <= low) start++;
  while (end > start && rawOffsetAt(run, end - 1) >= high) end--;
  return start < end ? { start, end } : undefined;
}
