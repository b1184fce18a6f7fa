/*
 * Builds lists of settings: a group puts its rows in a card without padding, and a tile draws one
 * row. From its props a tile becomes a switch, a button or plain text, tried in that order. It
 * keeps no state, so a change shows only once the caller passes new props.
 */
import type { ReactNode } from 'react';
import { Icon } from '../controls/icons.tsx';
import { SwitchTrack } from '../controls/switch.tsx';
import { AppCard } from './app_card.tsx';
import styles from './settings_group.module.css';

/** A card of settings rows. */
export function SettingsGroup({ testId, children }: { readonly testId?: string; readonly children: ReactNode }) {
  return (
    <AppCard padding={0} radius={12} testId={testId}>
      <div className={styles.group}>{children}</div>
    </AppCard>
  );
}

export interface SettingsTileProps {
  readonly title: string;
  readonly danger?: boolean;
  /** With `onChanged` the row is a switch. */
  readonly switchValue?: boolean | undefined;
  readonly onChanged?: ((value: boolean) => void) | undefined;
  readonly value?: string | undefined;
  /** The row is one of several choices. */
  readonly chosen?: boolean;
  /** Something new waits behind the row. */
  readonly dot?: boolean;
  /** Absent: shown when the row has an action. */
  readonly chevron?: boolean;
  readonly onTap?: (() => void) | undefined;
  readonly testId?: string | undefined;
}

export function SettingsTile(props: SettingsTileProps) {
  const { title, danger, switchValue, onChanged, value, chosen, dot, onTap, testId } = props;
  // A row that is one of several choices gets no arrow by default, even with `chosen` false: only
  // an absent `chosen` counts as no choice. An explicit `chevron` wins over both conditions.
  const { chevron = onTap !== undefined && chosen === undefined } = props;
  const label = <span className={danger ? `${styles.title} ${styles.danger}` : styles.title}>{title}</span>;

  // Both are needed; with just one the row is drawn as below. A switch leaves out `value`, `dot`,
  // `chosen` and `chevron` and ignores `onTap`. Its click hands over the opposite of
  // `switchValue`: true when it was false.
  if (switchValue !== undefined && onChanged) {
    return (
      <button
        type="button"
        role="switch"
        aria-checked={switchValue}
        className={styles.tile}
        data-testid={testId}
        onClick={() => onChanged(!switchValue)}
      >
        {label}
        <SwitchTrack />
      </button>
    );
  }

  const content = (
    <>
      {label}
      <span className={styles.end}>
        {dot && <span className={styles.dot} data-testid="settings-tile-dot" />}
        {value !== undefined && <span className={styles.value}>{value}</span>}
        {chosen && (
          <span className={styles.chosen} aria-hidden="true">
            ✓
          </span>
        )}
        {chevron && <Icon name="chevron-right" size={18} />}
      </span>
    </>
  );
  if (!onTap) {
    return (
      <div className={styles.tile} data-testid={testId}>
        {content}
      </div>
    );
  }
  // `aria-pressed` is left out when `chosen` is undefined, so a row that merely opens something
  // isn't announced as a toggle.
  return (
    <button type="button" className={styles.tile} aria-pressed={chosen} data-testid={testId} onClick={onTap}>
      {content}
    </button>
  );
}
