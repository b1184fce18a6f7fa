import { useState } from 'react';
import { englishCount } from '../../common/format/english_count.ts';
import { BookMasonryGrid } from '../../ui/books/book_masonry_grid.tsx';
import { useNearEnd } from '../../ui/lists/use_near_end.ts';
import { useViewContext, type ViewContext } from '../../ui/view_context.ts';
import { ShelfSortBar } from './bars/shelf_sort_bar.tsx';
import styles from './shelf_grid.module.css';
import type { ShelfScreen } from './shelf_screen.ts';
import type { ShelfCell, ShelfSection } from './shelf_sections.ts';
import { ShelfBookTile, ShelfGroupTile } from './shelf_tiles.tsx';

/** More than a quick fling covers before the next tiles are there. */
const reach = 2400;
/** About the room that one tile takes, in square pixels. */
const tileArea = 130 * 220;

export interface ShelfGridProps {
  readonly screen: ShelfScreen;
  readonly onOpenGroup?: (context: ViewContext, groupId: string) => void;
}

/** The sort bar, the sections and their count. Tiles come a screenful at a time, as the reader gets to them. */
export function ShelfGrid({ screen, onOpenGroup }: ShelfGridProps) {
  const context = useViewContext();
  const { sections, count, selection, activeSort, isCatalog, changeSort } = screen.contents;
  const selecting = selection.active;
  const [screenful] = useState(() => Math.ceil((innerWidth * innerHeight) / tileArea) + 3);
  const [limit, setLimit] = useState(screenful);
  const end = useNearEnd(() => setLimit(limit + 2 * screenful), limit, reach);
  const { shown, isWhole } = firstCells(sections, limit);

  const tileOf = (cell: ShelfCell) =>
    cell.kind === 'book' ? (
      <ShelfBookTile key={cell.book.id} screen={screen} book={cell.book} selecting={selecting} />
    ) : (
      <ShelfGroupTile
        key={cell.group.id}
        cell={cell}
        onTap={selecting ? undefined : () => onOpenGroup?.(context, cell.group.id)}
      />
    );

  return (
    <>
      <ShelfSortBar active={activeSort} includeLevel={isCatalog} underHeader={selecting} onChange={changeSort} />
      {shown.map(({ title, cells }) => (
        <section key={title ?? ''} className={styles.section}>
          {title !== undefined && <h2>{title}</h2>}
          <BookMasonryGrid>{cells.map(tileOf)}</BookMasonryGrid>
        </section>
      ))}
      {isWhole ? <ShelfCountFooter count={count} /> : <div ref={end} />}
    </>
  );
}

function firstCells(sections: readonly ShelfSection[], limit: number) {
  const shown: ShelfSection[] = [];
  let room = limit;
  for (const section of sections) {
    if (room > 0) shown.push({ ...section, cells: section.cells.slice(0, room) });
    room -= section.cells.length;
  }
  return { shown, isWhole: room >= 0 };
}

function ShelfCountFooter({ count }: { readonly count: number }) {
  const { tr } = useViewContext();
  return (
    <p className={styles.count} data-testid="shelf-count">
      {tr(`共 ${count} 本书`, englishCount(count, 'book'))}
    </p>
  );
}
