import { type ReactNode, useRef } from 'react';
import { PullToRefresh } from '../../ui/lists/pull_to_refresh.tsx';
import styles from './learning_views.module.css';

export interface RefreshableViewProps {
  readonly onRefresh: () => Promise<void>;
  readonly children: ReactNode;
}

/** The scrolling body of one of the learning page's tabs. */
export function RefreshableView({ onRefresh, children }: RefreshableViewProps) {
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <div ref={scroller} className={styles.scroller}>
      <PullToRefresh scroller={scroller} onRefresh={onRefresh}>
        {children}
      </PullToRefresh>
    </div>
  );
}
