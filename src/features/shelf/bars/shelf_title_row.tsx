import { Spinner } from '../../../ui/controls/buttons.tsx';
import { Icon } from '../../../ui/controls/icons.tsx';
import { entrance } from '../../../ui/entrance.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './shelf_bars.module.css';

export interface ShelfTitleRowProps {
  readonly title: string;
  readonly addLabel: string;
  readonly onAdd: () => void;
  /** Absent where there is nothing to select. */
  readonly onSelect: (() => void) | undefined;
  /** An import runs. */
  readonly busy: boolean;
  readonly inert: boolean;
}

export function ShelfTitleRow({ title, addLabel, onAdd, onSelect, busy, inert }: ShelfTitleRowProps) {
  const { tr } = useViewContext();
  return (
    <header className={styles.titleRow} inert={inert}>
      <h1 {...entrance}>{title}</h1>
      <button type="button" disabled={busy} aria-busy={busy} data-testid="shelf-add" onClick={onAdd}>
        {busy ? <Spinner size={18} /> : <Icon name="add-circle" size={18} />}
        {addLabel}
      </button>
      {onSelect && (
        <button type="button" data-testid="shelf-select" onClick={onSelect}>
          <Icon name="check-circle" size={18} />
          {tr('选择', 'Select')}
        </button>
      )}
    </header>
  );
}
