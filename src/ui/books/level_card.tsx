import { englishCount } from '../../common/format/english_count.ts';
import { useViewContext } from '../view_context.ts';
import styles from './book_cards.module.css';

export interface LevelCardProps {
  /** "B1", "L2". */
  readonly code: string;
  readonly label: string;
  readonly count: number;
  readonly onTap: () => void;
  readonly testId?: string | undefined;
}

/** Leads to the books of one reading level. Cards in a row share its width, and overflow it where that is too little. */
export function LevelCard({ code, label, count, onTap, testId }: LevelCardProps) {
  const { tr } = useViewContext();
  return (
    <button type="button" className={`${styles.card} ${styles.level}`} data-testid={testId} onClick={onTap}>
      <span className={styles.code}>{code}</span>
      <span className={styles.label}>{label}</span>
      <span className={styles.count}>{tr(`${count} 本`, englishCount(count, 'book'))}</span>
    </button>
  );
}
