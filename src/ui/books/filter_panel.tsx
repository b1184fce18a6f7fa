import styles from './filters.module.css';

export interface FilterOption {
  readonly value: string;
  readonly label: string;
}

export interface FilterPanelProps {
  /** The filter's id, which becomes part of each option's test id. */
  readonly group: string;
  readonly options: readonly FilterOption[];
  readonly selected: string | undefined;
  readonly onSelect: (value: string) => void;
}

/** The options of one filter. Buttons, since a choice ends the choosing: arrow keys on radio buttons would too. */
export function FilterPanel({ group, options, selected, onSelect }: FilterPanelProps) {
  return (
    <div className={styles.panel}>
      {options.map(({ value, label }) => (
        <button
          key={value}
          type="button"
          className={styles.chip}
          aria-pressed={value === selected}
          data-selected={value === selected}
          data-testid={`filter-option-${group}-${value}`}
          onClick={() => onSelect(value)}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
