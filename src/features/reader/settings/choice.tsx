import type { ReactNode } from 'react';
import styles from './choice.module.css';

export interface ChoiceProps {
  readonly chosen: boolean;
  readonly onTap: () => void;
  readonly className?: string | undefined;
  readonly testId: string;
  readonly children: ReactNode;
}

/** One of a few outlined options; the chosen one is drawn in the accent. */
export function Choice({ chosen, onTap, className = '', testId, children }: ChoiceProps) {
  return (
    <button
      type="button"
      className={`${styles.choice} ${className}`}
      aria-pressed={chosen}
      data-testid={testId}
      onClick={onTap}
    >
      {children}
    </button>
  );
}
