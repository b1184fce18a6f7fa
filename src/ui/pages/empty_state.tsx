import { SecondaryActionButton, TextButton, VunaGradientButton } from '../controls/buttons.tsx';
import styles from './states.module.css';

export interface EmptyStateProps {
  readonly title: string;
  readonly message?: string;
  readonly actionLabel?: string;
  readonly onAction?: () => void;
  readonly actionTestId?: string;
  readonly secondaryLabel?: string;
  readonly onSecondary?: (() => void) | undefined;
  readonly secondaryTestId?: string;
  /** The second action as a filled button, where it matters as much as the first. */
  readonly secondaryFilled?: boolean;
  /** Nothing else is on the page. */
  readonly alone?: boolean;
  readonly testId?: string;
}

/** Says that there is nothing here yet, and what to do about it. */
export function EmptyState(props: EmptyStateProps) {
  const { title, message, actionLabel, onAction, secondaryLabel, onSecondary, testId } = props;
  const Secondary = props.secondaryFilled ? SecondaryActionButton : TextButton;
  return (
    <div className={props.alone ? `${styles.state} ${styles.alone}` : styles.state} data-testid={testId}>
      <h2 className={styles.title}>{title}</h2>
      {message && <p className={styles.message}>{message}</p>}
      {actionLabel && (
        <div className={styles.action}>
          <VunaGradientButton
            label={actionLabel}
            onTap={onAction}
            width={288}
            height={52}
            testId={props.actionTestId}
          />
        </div>
      )}
      {secondaryLabel && (
        <div className={props.secondaryFilled ? styles.filled : styles.secondary}>
          <Secondary label={secondaryLabel} onTap={onSecondary} testId={props.secondaryTestId} />
        </div>
      )}
    </div>
  );
}
