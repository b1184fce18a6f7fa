import { useLayoutEffect, useRef } from 'react';
import { TextButton } from '../../ui/controls/buttons.tsx';
import { ProgressBar } from '../../ui/controls/progress_bar.tsx';
import { scrollersAround } from '../../ui/lists/scrollers.ts';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './load_status.module.css';

export interface LoadStatusProps {
  readonly loading: boolean;
  readonly notice: string | undefined;
  readonly onRetry: (() => void) | undefined;
  readonly testIdPrefix: string;
}

/** Stands above a list: a thin bar while it loads, and what went wrong with a way to try again. */
export function LoadStatus({ loading, notice, onRetry, testIdPrefix }: LoadStatusProps) {
  const { tr } = useViewContext();
  const block = useRef<HTMLDivElement>(null);
  const lastHeight = useRef<number>(undefined);

  // A notice that comes or goes far above must not move the rows being read; most browsers see to that themselves.
  useLayoutEffect(() => {
    if (CSS.supports('overflow-anchor', 'auto')) return;
    const { offsetHeight } = block.current!;
    const [scroller] = scrollersAround(block.current!);
    if (scroller?.scrollTop) scroller.scrollTop += offsetHeight - (lastHeight.current ?? offsetHeight);
    lastHeight.current = offsetHeight;
  }, [notice, loading]);

  return (
    <div ref={block} className={styles.status}>
      {loading && (
        <div className={styles.bar} data-testid={`${testIdPrefix}-loading`}>
          <ProgressBar />
        </div>
      )}
      {notice && (
        <div className={styles.notice}>
          <p role="alert" data-testid={`${testIdPrefix}-notice`}>
            {notice}
          </p>
          {!loading && onRetry && (
            <TextButton label={tr('重试更新', 'Try again')} onTap={onRetry} testId={`${testIdPrefix}-retry`} />
          )}
        </div>
      )}
    </div>
  );
}
