import type { RElement } from '../dom/node_tree.ts';

/** More columns than a page has pixels help nobody. */
const maxColumns = 1000;

/** Finds the columns of a table's cells, row by row. */
export class TableColumns {
  /** For each column, how many of the next rows a cell from above still takes. */
  private readonly _taken: number[] = [];
  private _count = 1;

  get count(): number {
    return this._count;
  }

  placeRow(cells: readonly RElement[]): { column: number; colspan: number }[] {
    const spans = new Map<number, number>();
    let column = 0;
    const places = cells.map((cell) => {
      while ((this._taken[column] ?? 0) > 0) column++;
      const start = Math.min(column, maxColumns - 1);
      const colspan = Math.min(span(cell, 'colspan'), maxColumns - start);
      for (let i = start; i < start + colspan; i++) spans.set(i, span(cell, 'rowspan'));
      column = start + colspan;
      this._count = Math.max(this._count, column);
      return { column: start, colspan };
    });
    for (let i = 0; i < this._count; i++) this._taken[i] = Math.max(this._taken[i] ?? 0, spans.get(i) ?? 0) - 1;
    return places;
  }
}

function span(cell: RElement, name: string): number {
  const value = Number.parseInt(cell.attributes[name] ?? '', 10);
  return value > 0 ? value : 1;
}
