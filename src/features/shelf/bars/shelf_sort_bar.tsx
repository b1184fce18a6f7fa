import { bringIntoSight } from '../../../ui/lists/bring_into_sight.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { ShelfSort } from '../shelf_sort.ts';
import styles from './shelf_bars.module.css';

export interface ShelfSortBarProps {
  readonly active: string;
  readonly includeLevel: boolean;
  /** The selection's header stays above it. */
  readonly underHeader: boolean;
  readonly onChange: (key: string) => void;
}

export function ShelfSortBar({ active, includeLevel, underHeader, onChange }: ShelfSortBarProps) {
  const { tr } = useViewContext();
  return (
    <div className={styles.sortBar} data-under-header={underHeader} role="group" aria-label={tr('排序', 'Sort by')}>
      {ShelfSort.offered({ includeLevel }).map(({ key, label, englishLabel }) => (
        <button
          key={key}
          ref={key === active ? bringIntoSight : undefined}
          type="button"
          aria-pressed={key === active}
          data-testid={`shelf-sort-${key}`}
          onClick={() => onChange(key)}
        >
          {tr(label, englishLabel)}
        </button>
      ))}
    </div>
  );
}
