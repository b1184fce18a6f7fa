const tileWidth = 120;

export function masonryColumns(width: number, gap: number): number {
  return Math.max(1, Math.ceil(width / (tileWidth + gap)));
}

export interface MasonryCell {
  readonly column: number;
  readonly top: number;
}

/** Places each cell in turn under the column that ends highest. */
export function placeMasonry(
  heights: readonly number[],
  columns: number,
  gap: number,
): { readonly cells: readonly MasonryCell[]; readonly height: number } {
  const bottoms = Array.from({ length: columns }, () => 0);
  const cells = heights.map((height) => {
    const top = Math.min(...bottoms);
    const column = bottoms.indexOf(top);
    bottoms[column] = top + height + gap;
    return { column, top };
  });
  return { cells, height: Math.max(0, Math.max(...bottoms) - gap) };
}
