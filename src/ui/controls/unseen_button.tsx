import styles from './unseen.module.css';

interface UnseenButtonProps {
  readonly label: string;
  readonly onTap: () => void;
}

/**
 * Does for a screen reader, which keeps the fingers to itself, what a gesture or key does for others. It never takes
 * the focus, which stays where the keys are heard.
 */
export function UnseenButton({ label, onTap }: UnseenButtonProps) {
  return (
    <span className={styles.unseen} role="button" onClick={onTap}>
      {label}
    </span>
  );
}
