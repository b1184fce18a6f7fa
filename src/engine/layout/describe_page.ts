import { type Rect, rectHeight, rectWidth, shiftRect } from '../../common/geometry.ts';
import type { BlockLayout } from './block_layout.ts';
import type { PageFragment, PageLayout } from './page_layout.ts';
import { cellFragmentsOf } from './table_bands.ts';
import { toRun } from './text_map.ts';

/** x, y, width and height on the page, to a tenth of a pixel. */
export type PlainRect = readonly [number, number, number, number];

export interface FragmentDescription {
  readonly kind: 'text' | 'image' | 'rule' | 'table';
  readonly tag: string;
  readonly rect: PlainRect;
  readonly lines?: readonly { readonly rect: PlainRect; readonly text: string }[];
}

/** What a page shows and where, as plain values: for tests, for comparing and for looking into a book. */
export function describePage(page: PageLayout): readonly FragmentDescription[] {
  return page.fragments.flatMap(describeFragment);
}

/** The same as text, a line for each line on the page. */
export function printPage(page: PageLayout): string {
  return describePage(page)
    .flatMap(({ kind, tag, rect, lines }) => [
      `${kind} ${tag} ${rect.join(' ')}`,
      ...(lines ?? []).map((line) => `  ${line.rect.join(' ')} ${line.text}`),
    ])
    .join('\n');
}

function describeFragment(fragment: PageFragment): FragmentDescription[] {
  const { block, firstLine, lastLine, offset, rect } = fragment;
  const { box, table } = block;
  const { tag } = box.element;
  if (box.kind === 'image') return pictures(block, tag, offset.x, offset.y);
  if (box.kind === 'rule') {
    const side = offset.x;
    return [{ kind: 'rule', tag, rect: plain({ ...rect, left: side, right: rect.right - side }) }];
  }
  if (table) {
    const cells = cellFragmentsOf(fragment);
    const right = Math.max(offset.x, ...cells.map((cell) => cell.rect.right));
    const lines = cells.flatMap((cell) =>
      linesOf(cell.block, cell.firstLine, cell.lastLine, cell.offset.x, cell.offset.y),
    );
    return [
      { kind: 'table', tag, rect: plain({ ...rect, left: offset.x, right }), lines },
      ...cells.flatMap((cell) => pictures(cell.block, 'img', cell.offset.x, cell.offset.y, cell.rect)),
    ];
  }
  const right = offset.x + (block.setting?.width ?? 0);
  const lines = linesOf(block, firstLine, lastLine, offset.x, offset.y);
  const shown = pictures(block, 'img', offset.x, offset.y, rect);
  return [{ kind: 'text', tag, rect: plain({ ...rect, left: offset.x, right }), lines }, ...shown];
}

function pictures(block: BlockLayout, tag: string, x: number, y: number, within?: Rect): FragmentDescription[] {
  return block.pictures
    .map((picture) => shiftRect(picture.rect, x, y))
    .filter((rect) => !within || (rect.top < within.bottom - 1 && rect.bottom > within.top + 1))
    .map((rect) => ({ kind: 'image', tag, rect: plain(rect) }));
}

/** Those before the spans of the box's own items. */
function generatedSpans({ box, textMap }: BlockLayout): number {
  return box.kind === 'paragraph' ? textMap.spans.length - box.items.length : 0;
}

function linesOf(block: BlockLayout, first: number, last: number, x: number, y: number) {
  const paragraph = block.paragraph!;
  return block.lines.slice(first, last + 1).map((line) => {
    const end = line.left + line.width;
    // The gap for an indent belongs to no text, at whichever side it stands.
    const isIndented = line.start === 0 && generatedSpans(block) > 0;
    const letters = isIndented ? paragraph.boxesFor(1, line.end) : [{ left: line.left, right: end }];
    const left = Math.max(line.left, Math.min(end, ...letters.map((box) => box.left)));
    const right = Math.min(end, Math.max(left, ...letters.map((box) => box.right)));
    const top = line.baseline - line.ascent;
    const rect = { left, top, right, bottom: top + line.height };
    return { rect: plain(shiftRect(rect, x, y)), text: textOf(block, line.start, line.end) };
  });
}

/** As the book has it, before any transform; a picture is "￼", a hyphen shows only where it is drawn. */
function textOf(block: BlockLayout, start: number, end: number): string {
  const { textMap, box } = block;
  const items = box.kind === 'paragraph' ? box.items : [];
  const generated = generatedSpans(block);
  let text = '';
  textMap.spans.forEach((span, i) => {
    const from = Math.max(start, span.start);
    const to = Math.min(end, span.start + span.length);
    if (from >= to) return;
    if (!span.item) {
      text += items[i - generated]?.kind === 'image' ? '\ufffc' : '';
      return;
    }
    text += span.item.text.slice(toRun(span, from), toRun(span, to));
  });
  return text
    .trimEnd()
    .replace(/\u00ad$/, '\u2010')
    .replaceAll('\u00ad', '');
}

function plain(rect: Rect): PlainRect {
  const tenth = (value: number) => Math.round(value * 10) / 10;
  return [tenth(rect.left), tenth(rect.top), tenth(rectWidth(rect)), tenth(rectHeight(rect))];
}
