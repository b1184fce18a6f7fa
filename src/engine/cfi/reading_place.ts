import { sum } from '../../common/sum.ts';
import type { SectionModel } from '../book/section_model.ts';
import type { ParagraphBox } from '../box/boxes.ts';
import { elementOfFragment } from '../dom/links.ts';
import { descendants, type RElement } from '../dom/node_tree.ts';
import type { LeafBlock } from '../dom/section_text.ts';
import type { CfiMapper, DocumentPoint } from './cfi_mapper.ts';
import { pointInLeaf, positionInDoc } from './position_in_doc.ts';

/**
 * A place in a section that every layout of it finds again. `leaf` may be one past the last one: the section's end.
 * A place at a picture, or at whatever else has no text, names its element besides; the leaf is then the next one.
 */
export interface ReadingPlace {
  readonly leaf: number;
  /** In the leaf's text. */
  readonly offset: number;
  readonly element?: RElement;
}

/** A picture or rule on a page, between paragraphs or among a paragraph's items. */
export interface ShownElement {
  readonly element: RElement;
  readonly block: number;
  readonly inline: { readonly item: number; readonly cell: LeafBlock['cell'] } | undefined;
}

/** The place that a point of the section's tree means. */
export function placeOfPoint(model: SectionModel, { node, offset }: DocumentPoint): ReadingPlace {
  const shown = node.kind === 'element' ? findShown(model, node) : undefined;
  return shown ? placeOfShown(model, shown) : positionInDoc(model, node, offset);
}

/**
 * Where the element that a link's fragment names begins: at its first text, else its first picture. An empty one means
 * the words after it, in a heading and where none follow in the paragraph all of it.
 */
export function placeOfFragment(model: SectionModel, fragment: string): ReadingPlace | undefined {
  const element = elementOfFragment(model.document, fragment);
  if (!element) return undefined;
  for (const node of descendants(element)) {
    if (node.kind === 'text' && node.text.trim() !== '') return positionInDoc(model, node, 0);
  }
  for (const node of [element, ...descendants(element)]) {
    const shown = node.kind === 'element' ? findShown(model, node) : undefined;
    if (shown) return placeOfShown(model, shown);
  }
  // A text in it would stand before the next words.
  const { leaf, offset } = positionInDoc(model, { kind: 'text', text: '', parent: element, cfiIndex: 1 }, 0);
  const own = model.text.leaves[leaf];
  const after = own && !/^h\d$/.test(own.paragraph.element.tag) ? own.text.slice(offset).trimStart() : '';
  return { leaf, offset: after === '' ? 0 : own!.text.length - after.length };
}

export function placeOfShown(
  { text }: SectionModel,
  { element, block }: Pick<ShownElement, 'element' | 'block'>,
): ReadingPlace {
  const next = text.leaves.findIndex((leaf) => leaf.block > block);
  return { leaf: next < 0 ? text.leaves.length : next, offset: 0, element };
}

/** The place at a share of the section's text. */
export function placeAtFraction({ text: { leaves } }: SectionModel, fraction: number): ReadingPlace {
  // A touch more than asked: a rounded sum would fall into the character before.
  const wanted = fraction * lengthOf(leaves) + 1e-6;
  let before = 0;
  for (const { index, text } of leaves) {
    if (before + text.length > wanted) return { leaf: index, offset: Math.trunc(wanted - before) };
    before += text.length;
  }
  const last = leaves.at(-1);
  return { leaf: last?.index ?? 0, offset: last?.text.length ?? 0 };
}

/** How much of the section's text lies before the place, 0 to 1. */
export function fractionOfPlace({ text: { leaves } }: SectionModel, place: ReadingPlace): number {
  const total = lengthOf(leaves);
  return total === 0 ? 0 : (lengthOf(leaves.slice(0, place.leaf)) + place.offset) / total;
}

export function cfiOfPlace(model: SectionModel, mapper: CfiMapper, place: ReadingPlace): string {
  const leaf = model.text.leaves[place.leaf] ?? model.text.leaves.at(-1);
  if (place.element ?? !leaf) return mapper.fromPoint(place.element ?? model.document.root, 0);
  if (leaf!.runs.length === 0) return mapper.fromPoint(leaf!.paragraph.element, 0);
  const { node, offset } = pointInLeaf(leaf!, leaf!.index === place.leaf ? place.offset : leaf!.text.length);
  return mapper.fromPoint(node, offset);
}

/** The block box that shows the place; one past the last for the section's end. */
export function blockOfPlace(model: SectionModel, { leaf, element }: ReadingPlace): number {
  const shown = element && findShown(model, element);
  if (shown) return shown.block;
  const { leaves } = model.text;
  return leaves.length === 0 ? 0 : (leaves[leaf]?.block ?? model.boxes.length);
}

const shownOfModels = new WeakMap<SectionModel, ReadonlyMap<RElement, ShownElement>>();

/** A file may hold hundreds of chapters, and the start of each is looked for. */
export function findShown(model: SectionModel, element: RElement): ShownElement | undefined {
  let shown = shownOfModels.get(model);
  if (!shown) {
    shown = new Map(Array.from(shownElements(model), (each) => [each.element, each]));
    shownOfModels.set(model, shown);
  }
  return shown.get(element);
}

export function* shownElements({ boxes }: SectionModel): Generator<ShownElement> {
  for (const [block, box] of boxes.entries()) {
    if (box.kind === 'image' || box.kind === 'rule') yield { element: box.element, block, inline: undefined };
    if (box.kind === 'paragraph') yield* inlinePictures(box, block, undefined);
    if (box.kind !== 'table') continue;
    for (const [row, { cells }] of box.rows.entries()) {
      for (const [cell, { content }] of cells.entries()) yield* inlinePictures(content, block, { row, cell });
    }
  }
}

function* inlinePictures({ items }: ParagraphBox, block: number, cell: LeafBlock['cell']): Generator<ShownElement> {
  for (const [index, item] of items.entries()) {
    if (item.kind === 'image') yield { element: item.element, block, inline: { item: index, cell } };
  }
}

function lengthOf(leaves: readonly LeafBlock[]): number {
  return sum(leaves.map(({ text }) => text.length));
}
