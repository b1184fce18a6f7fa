import { formatPercent } from '../../common/format/format_number.ts';
import { useViewContext } from '../view_context.ts';
import { LaurelBadge } from './laurel_badge.tsx';
import styles from './rating_line.module.css';

export interface RatingLineProps {
  /** The share of readers who recommend the book, from 0 to 1. */
  readonly rate?: number | undefined;
  /** The book's grade, which follows the rate. */
  readonly badge?: string | undefined;
  /** Stands in place of a missing rate. */
  readonly text?: string | undefined;
}

export function RatingLine({ rate, badge, text }: RatingLineProps) {
  const { tr } = useViewContext();
  const percent = rate === undefined ? undefined : formatPercent(rate);
  return (
    <div className={styles.line}>
      <span className={styles.text}>{percent ? tr(`推荐值 ${percent}`, `${percent} recommend`) : text}</span>
      {percent && badge && <LaurelBadge text={badge} />}
    </div>
  );
}
