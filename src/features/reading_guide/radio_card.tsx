import type { ReactNode } from 'react';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './radio_card.module.css';

export interface RadioCardProps {
  /** Shared by the cards that exclude each other. */
  readonly group: string;
  readonly title: string;
  /** Under the title; screen readers say the first of them. */
  readonly lines: readonly string[];
  readonly selected: boolean;
  readonly mark: ReactNode;
  /** Also for a tap on the card that is selected already. */
  readonly onSelect: () => void;
  readonly testId: string;
}

export function RadioCard({ group, title, lines, selected, mark, onSelect, testId }: RadioCardProps) {
  const { tr } = useViewContext();
  return (
    <label className={styles.card} data-selected={selected}>
      <input
        type="radio"
        name={group}
        checked={selected}
        readOnly
        aria-label={lines[0] ? title + tr('，', ', ') + lines[0] : title}
        data-testid={testId}
        onClick={onSelect}
      />
      <span className={styles.text}>
        <strong>{title}</strong>
        {lines.map((line, index) => line && <small key={index}>{line}</small>)}
      </span>
      <span className={styles.mark}>{mark}</span>
    </label>
  );
}
