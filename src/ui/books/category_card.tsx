import type { ReactNode } from 'react';
import { englishCount } from '../../common/format/english_count.ts';
import { useViewContext } from '../view_context.ts';
import styles from './book_cards.module.css';

export interface CategoryCardProps {
  readonly name: string;
  readonly count: number;
  /** Fills a box of 44 by 62. */
  readonly cover: ReactNode;
  readonly onTap: () => void;
  readonly testId?: string | undefined;
}

/** Leads to the books of one category. */
export function CategoryCard({ name, count, cover, onTap, testId }: CategoryCardProps) {
  const { tr } = useViewContext();
  return (
    <button type="button" className={`${styles.card} ${styles.category}`} data-testid={testId} onClick={onTap}>
      <span className={styles.cover} aria-hidden="true">
        {cover}
      </span>
      <span className={styles.text}>
        <span className={styles.name} title={name}>
          {name}
        </span>
        <span className={styles.count}>{tr(`${count} 本书籍`, englishCount(count, 'book'))}</span>
      </span>
    </button>
  );
}
