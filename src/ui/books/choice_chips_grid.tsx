import { useId } from 'react';
import styles from './filters.module.css';

export interface ChipItem {
  readonly value: string;
  readonly label: string;
  /** For screen readers, where the label is cut short. */
  readonly spokenLabel?: string;
}

export interface ChoiceChipsGridProps {
  /** What is chosen here, for screen readers. */
  readonly label: string;
  readonly items: readonly ChipItem[];
  readonly columns: number;
  readonly selected: string;
  readonly onSelect: (value: string) => void;
  readonly testIdPrefix?: string;
}

/** One of a few choices, all in sight. */
export function ChoiceChipsGrid(props: ChoiceChipsGridProps) {
  const { label, items, columns, selected, onSelect, testIdPrefix = 'browse-chip-' } = props;
  const group = useId();
  return (
    <div className={styles.chips} style={{ '--columns': columns }} role="radiogroup" aria-label={label}>
      {items.map((item) => (
        <label key={item.value} className={styles.chip} data-selected={item.value === selected}>
          <input
            type="radio"
            name={group}
            checked={item.value === selected}
            aria-label={item.spokenLabel}
            data-testid={testIdPrefix + item.value}
            onChange={() => onSelect(item.value)}
          />
          <span>{item.label}</span>
        </label>
      ))}
    </div>
  );
}
