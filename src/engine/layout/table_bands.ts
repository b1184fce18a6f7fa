import type { TableBand, TableGrid, TableRowLayout } from './block_layout.ts';
import type { PageFragment } from './page_layout.ts';

/** Heights are sums, which differ by less when they mean the same. */
const tolerance = 0.001;

/** A row that fits a page stays whole, a higher one is cut between the lines of its cells. */
export function bandsOfRow(row: TableRowLayout, index: number, pageHeight: number): readonly TableBand[] {
  const whole = { row: index, top: row.top, bottom: row.top + row.height };
  if (row.height <= pageHeight + tolerance) return [whole];
  const lines = row.cells.flatMap(({ top, layout: { paragraph } }) =>
    Array.from({ length: paragraph!.lineCount }, (_, i) => ({
      top: top + paragraph!.lineTop(i),
      bottom: top + paragraph!.lineTop(i + 1),
    })),
  );
  const bands: TableBand[] = [];
  for (const { top, bottom } of lines.toSorted((a, b) => a.top - b.top)) {
    const last = bands.at(-1);
    const band = { row: index, top, bottom: Math.max(bottom, last?.bottom ?? 0) };
    if (last && top - last.top < tolerance) bands[bands.length - 1] = { ...band, top: last.top };
    else bands.push(band);
  }
  return bands.length > 0 ? bands : [whole];
}

/** The index of the band with what begins at a height, seen from the block's top. */
export function bandAt({ bands }: TableGrid, top: number): number {
  return Math.max(
    0,
    bands.findLastIndex((band) => band.top < top + tolerance),
  );
}

/** What a table's fragment shows of each cell, as a fragment of the cell's own text. */
export function cellFragmentsOf({ block, firstLine, lastLine, offset, rect }: PageFragment): PageFragment[] {
  const { rows, bands } = block.table!;
  const [first, last] = [bands[firstLine], bands[lastLine]];
  if (!first || !last) return [];
  const end = bands[lastLine + 1]?.top ?? Infinity;
  return rows.slice(first.row, last.row + 1).flatMap(({ cells }) =>
    cells.flatMap(({ left, top, width, layout }) => {
      const { paragraph, lines, height } = layout;
      if (!paragraph) return [];
      const linesAbove = (y: number) => {
        const next = lines.findIndex(({ baseline, ascent }) => top + baseline - ascent > y - tolerance);
        return next < 0 ? lines.length : next;
      };
      const [from, to] = [linesAbove(first.top), linesAbove(end)];
      const origin = { x: offset.x + left, y: offset.y + top };
      const shown = {
        left: origin.x,
        top: Math.max(rect.top, origin.y + paragraph.lineTop(from)),
        right: origin.x + width,
        bottom: Math.min(rect.bottom, origin.y + (to < lines.length ? paragraph.lineTop(to) : height)),
      };
      if (shown.top >= shown.bottom) return [];
      return [{ block: layout, firstLine: from, lastLine: to - 1, offset: origin, rect: shown }];
    }),
  );
}
