import { Icon } from '../controls/icons.tsx';
import styles from './filters.module.css';

export interface FilterTab {
  readonly id: string;
  readonly label: string;
  /** A value is set. */
  readonly active: boolean;
}

export interface FilterBarProps {
  readonly tabs: readonly FilterTab[];
  readonly openId: string | undefined;
  readonly onTap: (id: string) => void;
}

export function FilterBar({ tabs, openId, onTap }: FilterBarProps) {
  return (
    <div className={styles.bar}>
      {tabs.map(({ id, label, active }) => (
        <button
          key={id}
          type="button"
          aria-expanded={id === openId}
          data-active={active || id === openId}
          data-testid={`filter-${id}`}
          onClick={() => onTap(id)}
        >
          <span>{label}</span>
          <Icon name={id === openId ? 'chevron-up' : 'chevron-down'} size={14} />
        </button>
      ))}
    </div>
  );
}
