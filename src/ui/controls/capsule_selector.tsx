import styles from './capsule_selector.module.css';

export interface CapsuleOption<T> {
  readonly value: T;
  readonly label: string;
  /** Absent: "capsule-" and the label. */
  readonly key?: string;
}

export interface CapsuleSelectorProps<T> {
  readonly options: readonly CapsuleOption<T>[];
  readonly selected: T;
  /** Also called for the option that is selected already. */
  readonly onChanged: (value: T) => void;
}

/** A few options side by side, with a mark that slides under the chosen one. */
export function CapsuleSelector<T>({ options, selected, onChanged }: CapsuleSelectorProps<T>) {
  const index = Math.max(
    0,
    options.findIndex(({ value }) => value === selected),
  );
  return (
    <div className={styles.capsule} role="group" style={{ '--count': options.length, '--index': index }}>
      <span className={styles.indicator} data-testid="capsule-sliding-indicator" />
      {options.map(({ value, label, key = `capsule-${label}` }) => (
        <button
          key={key}
          type="button"
          aria-pressed={value === selected}
          data-testid={key}
          onClick={() => onChanged(value)}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
