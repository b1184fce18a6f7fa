import type { ReactNode } from 'react';
import { Icon } from '../controls/icons.tsx';
import { Tappable } from '../controls/tappable.tsx';
import { useViewContext } from '../view_context.ts';
import styles from './book_list_row.module.css';

export interface BookListRowProps {
  /** Fills a box of 64 by 91. */
  readonly cover: ReactNode;
  readonly title: string;
  /** The title's, for screen readers; absent where nobody knows it. */
  readonly language?: string;
  /** The title in another language; left out where it only repeats the first. */
  readonly subtitle?: string | undefined;
  readonly author?: string | undefined;
  /** Usually a `RatingLine`. */
  readonly status?: ReactNode;
  readonly readerCount?: number | undefined;
  readonly description?: string | undefined;
  readonly onTap: () => void;
  readonly testId?: string | undefined;
}

/** A book in a list that runs from edge to edge. */
export function BookListRow(props: BookListRowProps) {
  const { cover, title, language, subtitle, author, status, readerCount = 0, description, onTap, testId } = props;
  const { tr } = useViewContext();
  return (
    <Tappable className={styles.row} onTap={onTap} testId={testId}>
      <div className={styles.cover} aria-hidden="true">
        {cover}
      </div>
      <div className={styles.text}>
        <div className={styles.title} lang={language}>
          {title}
        </div>
        {subtitle && subtitle !== title && <div className={styles.detail}>{subtitle}</div>}
        {author && <div className={styles.detail}>{author}</div>}
        <div className={styles.figures}>
          {status}
          {readerCount > 0 && (
            <span
              className={styles.readers}
              role="img"
              aria-label={tr(`${readerCount} 人在读`, `Readers: ${readerCount}`)}
            >
              <Icon name="person" size={13} />
              {readerCount}
            </span>
          )}
        </div>
        {description && <div className={styles.description}>{description}</div>}
      </div>
    </Tappable>
  );
}
