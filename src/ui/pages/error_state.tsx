/*
 * Tells in an alert that something went wrong and offers a button to try again. It keeps no state:
 * `onRetry` has to start the work anew, and the caller decides when this gives way to something
 * else.
 */
import { SecondaryActionButton } from '../controls/buttons.tsx';
import { useViewContext } from '../view_context.ts';
import styles from './states.module.css';

export interface ErrorStateProps {
  /** Absent: loading failed. */
  readonly message?: string | undefined;
  readonly onRetry?: (() => void) | undefined;
  readonly retryTestId?: string;
  /** Nothing else is on the page. */
  readonly alone?: boolean;
}

export function ErrorState({ message, onRetry, retryTestId, alone = false }: ErrorStateProps) {
  const { tr } = useViewContext();
  // Only a missing message brings the default; an empty string stays empty.
  const text = message ?? tr('加载失败，请检查网络', 'Could not load. Check your connection.');
  return (
    <div className={alone ? `${styles.state} ${styles.alone}` : styles.state} role="alert">
      <p className={styles.error}>{text}</p>
      <SecondaryActionButton label={tr('重试', 'Retry')} onTap={onRetry} testId={retryTestId} />
    </div>
  );
}
