import type { ReactNode } from 'react';
import styles from './states.module.css';

export interface EmptyNoteProps {
  readonly text: string;
  readonly testId?: string;
  /** A way on, under the text. */
  readonly children?: ReactNode;
}

/** A quiet line in place of a list, on a page that has more to it than that list. */
export function EmptyNote({ text, testId, children }: EmptyNoteProps) {
  return (
    <div className={styles.note}>
      <p data-testid={testId}>{text}</p>
      {children}
    </div>
  );
}
