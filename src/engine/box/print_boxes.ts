import type { Length } from '../css/computed_style.ts';
import type { BlockBox, ImageBox, InlineImage, InlineItem, TableCellBox } from './boxes.ts';

/** A section's boxes as text, a line each: `p 0/16/16/0 "Words"`. For tests and for looking into books. */
export function printBoxes(boxes: readonly BlockBox[]): string {
  return boxes.map(printBox).join('\n');
}

function printBox(box: BlockBox): string {
  const { margin, padding, ...style } = box.style;
  const parts = [box.element.tag];
  const edges = [margin.left, margin.top + padding.top, margin.right, margin.bottom + padding.bottom];
  if (edges.some((edge) => edge !== 0)) parts.push(edges.map((edge) => Math.round(edge)).join('/'));
  if (style.textAlign) parts.push(style.textAlign);
  if (style.textIndent) parts.push(`indent=${style.textIndent}`);
  if (style.direction === 'rtl') parts.push('rtl');
  if (style.pageBreakBefore) parts.push('break-before');
  if (style.pageBreakAfter) parts.push('break-after');
  parts.push(printContent(box));
  return parts.join(' ');
}

function printContent(box: BlockBox): string {
  switch (box.kind) {
    case 'paragraph':
      return `"${box.items.map(printItem).join('')}"`;
    case 'image':
      return printPicture(box);
    case 'rule':
      return '---';
    case 'pageBreak':
      return '===';
    case 'table':
      return box.rows.map((row) => `\n  | ${row.cells.map(printCell).join(' | ')}`).join('');
  }
}

function printCell({ column, colspan, content }: TableCellBox): string {
  return `${column}${colspan > 1 ? `+${colspan}` : ''}: ${content.items.map(printItem).join('')}`;
}

function printItem(item: InlineItem): string {
  if (item.kind === 'break') return '⏎';
  if (item.kind === 'image') return printPicture(item);
  return item.rawStart < 0 ? `{${item.text}}` : item.text;
}

function printPicture({ path, cssWidth, cssHeight, cssMaxWidth, cssMaxHeight }: ImageBox | InlineImage): string {
  const parts = [path];
  if (cssWidth || cssHeight) parts.push(`${printLength(cssWidth)}×${printLength(cssHeight)}`);
  if (cssMaxWidth || cssMaxHeight) parts.push(`≤${printLength(cssMaxWidth)}×${printLength(cssMaxHeight)}`);
  return `<${parts.join(' ')}>`;
}

function printLength(length: Length | undefined): string {
  return length ? `${Math.round(length.value * 100) / 100}${length.unit === 'percent' ? '%' : length.unit}` : '';
}
