import { Children, type ReactElement, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import styles from './book_masonry_grid.module.css';
import { type MasonryCell, masonryColumns, placeMasonry } from './masonry.ts';

const gap = 12;

interface Placement {
  readonly width: number;
  readonly height: number;
  readonly cells: readonly MasonryCell[];
}

export interface BookMasonryGridProps {
  /** Absent: as many as fit at about 120 pixels each. */
  readonly columns?: number | undefined;
  readonly children: ReactNode;
}

/** Tiles of equal width and their own heights, packed into columns. It measures them and follows their changes. */
export function BookMasonryGrid({ columns, children }: BookMasonryGridProps) {
  const grid = useRef<HTMLDivElement>(null);
  const [placement, setPlacement] = useState<Placement>();
  const tiles = Children.toArray(children) as readonly ReactElement[];
  const keys = tiles.map(({ key }) => key).join(' ');

  useLayoutEffect(() => {
    const element = grid.current!;
    const place = () => {
      const count = columns ?? masonryColumns(element.clientWidth, gap);
      const width = Math.max(1, (element.clientWidth - (count - 1) * gap) / count);
      // The tiles take this width at once, so that their heights are read as they will be.
      element.style.setProperty('--tile', `${width}px`);
      const heights = Array.from(element.children, (tile) => (tile as HTMLElement).offsetHeight);
      const next = { width, ...placeMasonry(heights, count, gap) };
      setPlacement((last) => (JSON.stringify(last) === JSON.stringify(next) ? last : next));
    };
    place();
    const observer = new ResizeObserver(place);
    observer.observe(element);
    for (const tile of element.children) observer.observe(tile);
    return () => observer.disconnect();
  }, [columns, keys]);

  return (
    <div ref={grid} className={styles.grid} style={{ height: placement?.height }}>
      {tiles.map((tile, index) => {
        const { column, top } = placement?.cells[index] ?? { column: 0, top: 0 };
        const left = column * ((placement?.width ?? 0) + gap);
        return (
          <div key={tile.key} style={{ top, insetInlineStart: left }}>
            {tile}
          </div>
        );
      })}
    </div>
  );
}
