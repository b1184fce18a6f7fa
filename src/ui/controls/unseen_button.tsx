import styles from './unseen.module.css';

interface UnseenButtonProps {
  readonly label: string;
  readonly onTap: () => void;
}

/**
 * Does for a screen reader, which keeps the fingers to itself, what a gesture or key does for others. Tab passes it by,
 * but some screen readers give it the focus and send it their Enter, which the page would take otherwise.
 */
export function UnseenButton({ label, onTap }: UnseenButtonProps) {
  return (
    <button type="button" className={styles.unseen} tabIndex={-1} onClick={onTap}>
      {label}
    </button>
  );
}
