import styles from './switch.module.css';

export interface SwitchProps {
  readonly value: boolean;
  /** Without it the switch is disabled. */
  readonly onChanged?: ((value: boolean) => void) | undefined;
  /** What screen readers call it. */
  readonly label: string;
  readonly testId?: string | undefined;
}

export function Switch({ value, onChanged, label, testId }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      className={styles.button}
      aria-checked={value}
      aria-label={label}
      disabled={!onChanged}
      data-testid={testId}
      onClick={() => onChanged?.(!value)}
    >
      <SwitchTrack />
    </button>
  );
}

/** The look alone, for a row that is a switch as a whole; it follows its parent's `aria-checked`. */
export function SwitchTrack() {
  return <span className={styles.switch} />;
}
