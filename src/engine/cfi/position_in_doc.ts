import { clamp } from '../../common/clamp.ts';
import type { SectionModel } from '../book/section_model.ts';
import type { InlineText } from '../box/boxes.ts';
import { descendants, type RElement, type RNode, type RText } from '../dom/node_tree.ts';
import type { LeafBlock, SectionText } from '../dom/section_text.ts';

/** A place in a text node. */
export interface TextPoint {
  readonly node: RText;
  readonly offset: number;
}

/** A place in a section's text. */
export interface LeafPosition {
  readonly leaf: number;
  readonly offset: number;
}

/** In reading order. */
export function compareLeafPositions(a: LeafPosition, b: LeafPosition): number {
  return a.leaf - b.leaf || a.offset - b.offset;
}

/**
 * Where a place of the tree lies in the section's text. An element inside a paragraph counts as the paragraph's end;
 * what lies outside all paragraphs, as the start of the next one; after the last, as one leaf past the end.
 */
export function positionInDoc({ text }: Pick<SectionModel, 'text'>, node: RNode, rawOffset: number): LeafPosition {
  const runs = node.kind === 'text' ? text.runsOf(node) : [];
  const own = runs.findLast(({ leaf, run }) => rawOffsetAt(text.leaves[leaf]!.runs[run]!, 0) <= rawOffset) ?? runs[0];
  if (own) {
    const leaf = text.leaves[own.leaf]!;
    return { leaf: own.leaf, offset: leaf.runStarts[own.run]! + offsetInRun(leaf.runs[own.run]!, rawOffset) };
  }

  const next = nextRun(text, node);
  const after = next && text.leaves[next.leaf]!;
  const inAfter = after && (next.run > firstRealRun(after) || holds(after, node, text.leaves[next.leaf - 1]));
  if (inAfter) {
    // Text without a run is white space that doesn't show: it has a place between its neighbours.
    const offset = node.kind === 'text' ? after.runStarts[next.run]! : after.text.length;
    return { leaf: next.leaf, offset };
  }
  const before = text.leaves[next ? next.leaf - 1 : text.leaves.length - 1];
  if (before && holds(before, node, after)) return { leaf: before.index, offset: before.text.length };
  return { leaf: next?.leaf ?? text.leaves.length, offset: 0 };
}

/** The text node and raw offset of a place in a leaf. Between two runs, the end of a range belongs to the first. */
export function pointInLeaf(leaf: LeafBlock, offset: number, edge: 'start' | 'end' = 'start'): TextPoint {
  const character = edge === 'end' ? offset - 1 : Math.min(offset, leaf.text.length - 1);
  let index = Math.max(
    0,
    leaf.runStarts.findLastIndex((start) => start <= character),
  );
  // Generated text has no place of its own: it stands where the text before it ends, or else where the next begins.
  while (index > 0 && leaf.runs[index]!.rawStart < 0) index--;
  const run = leaf.runs[index]!;
  if (run.rawStart < 0) return { node: run.node, offset: 0 };
  const local = clamp(offset - leaf.runStarts[index]!, 0, run.text.length);
  return { node: run.node, offset: rawOffsetAt(run, local) };
}

/** Where a character of a real run, or the run's end, stands in the node's raw text. */
export function rawOffsetAt({ rawStart, rawOffsets }: InlineText, character: number): number {
  return rawOffsets?.[character] ?? rawStart + character;
}

function offsetInRun({ text, rawStart, rawOffsets }: InlineText, rawOffset: number): number {
  if (!rawOffsets) return clamp(rawOffset - rawStart, 0, text.length);
  let low = 0;
  let high = text.length;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if (rawOffsets[middle]! <= rawOffset) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** The first run at or after a node in document order. */
function nextRun(text: SectionText, node: RNode): { readonly leaf: number; readonly run: number } | undefined {
  for (const each of from(node)) {
    const run = each.kind === 'text' && text.runsOf(each)[0];
    if (run) return run;
  }
  return undefined;
}

/** A node, all below it and all that follows it. */
function* from(node: RNode): Generator<RNode> {
  yield node;
  if (node.kind === 'element') yield* descendants(node);
  for (let here = node; here.parent; here = here.parent) {
    const siblings = here.parent.children;
    for (let i = siblings.indexOf(here) + 1; i < siblings.length; i++) {
      const sibling = siblings[i]!;
      yield sibling;
      if (sibling.kind === 'element') yield* descendants(sibling);
    }
  }
}

/** Whether a leaf's paragraph has the node below it. Text beside blocks has their common parent: that tells nothing. */
function holds(leaf: LeafBlock, node: RNode, neighbour: LeafBlock | undefined): boolean {
  const { element } = leaf.paragraph;
  const beside = neighbour?.paragraph.element;
  const isShared = beside && (beside === element || isBelow(beside, element));
  return !isShared && isBelow(node, element);
}

function isBelow(node: RNode, ancestor: RElement): boolean {
  for (let here = node.parent; here; here = here.parent) if (here === ancestor) return true;
  return false;
}

function firstRealRun(leaf: LeafBlock): number {
  return leaf.runs.findIndex(({ rawStart }) => rawStart >= 0);
}
