import type { CSSProperties, ReactElement, ReactNode } from 'react';
import styles from './buttons.module.css';
import { Icon, type IconName } from './icons.tsx';

interface ButtonProps {
  readonly label: string;
  /** Without it the button is disabled. */
  readonly onTap?: (() => void) | undefined;
  /** Under way: disabled, with a turning mark. */
  readonly busy?: boolean;
  readonly testId?: string | undefined;
}

interface FrameProps extends ButtonProps {
  readonly look: string;
  readonly style?: CSSProperties;
  readonly before?: ReactNode;
  readonly after?: ReactNode;
}

function ButtonFrame({ label, onTap, busy = false, testId, look, style, before, after }: FrameProps) {
  return (
    <button
      type="button"
      className={`${styles.button} ${look}`}
      style={style}
      // While it is busy it keeps the focus.
      disabled={!onTap && !busy}
      aria-disabled={busy || undefined}
      aria-busy={busy}
      data-testid={testId}
      onClick={busy ? undefined : onTap}
    >
      {busy ? <Spinner size={18} /> : before}
      <span>{label}</span>
      {after}
    </button>
  );
}

/** The one main action of a screen or dialog. */
export function VunaGradientButton({
  width,
  height = 48,
  ...button
}: ButtonProps & { readonly width?: number | undefined; readonly height?: number | undefined }) {
  return <ButtonFrame {...button} look={styles.gradient!} style={{ width, minHeight: height }} />;
}

/** A plain filled button: the action that a dialog asks for. */
export function FilledButton({ danger = false, ...button }: ButtonProps & { readonly danger?: boolean }) {
  return <ButtonFrame {...button} look={danger ? styles.filledDanger! : styles.filled!} />;
}

export interface SecondaryActionButtonProps extends ButtonProps {
  /** On the card's colour instead of the neutral fill. */
  readonly onCard?: boolean;
  readonly danger?: boolean;
}

export function SecondaryActionButton({ onCard = false, danger = false, ...button }: SecondaryActionButtonProps) {
  const style: CSSProperties = {};
  if (onCard) style.background = 'var(--card-surface)';
  if (danger) style.color = 'var(--danger-text)';
  return <ButtonFrame {...button} look={styles.secondary!} style={style} />;
}

/** An action beside others that matter more. */
export function TextButton({ muted = false, ...button }: ButtonProps & { readonly muted?: boolean }) {
  return <ButtonFrame {...button} look={muted ? styles.textMuted! : styles.text!} />;
}

export interface GrayActionButtonProps extends ButtonProps {
  readonly icon?: IconName;
  readonly chevron?: boolean;
  readonly color?: string;
}

export function GrayActionButton({ icon, chevron = false, color, ...button }: GrayActionButtonProps) {
  return (
    <ButtonFrame
      {...button}
      look={styles.gray!}
      style={{ color }}
      before={icon && <Icon name={icon} size={18} />}
      after={chevron && <Icon name="chevron-right" size={16} />}
    />
  );
}

export interface IconButtonProps {
  readonly icon: IconName | ReactElement;
  /** Said by screen readers and shown by a resting mouse. */
  readonly tooltip: string;
  /** What screen readers say instead. */
  readonly label?: string;
  readonly size?: number;
  /** For a button that its own tap disables: the next key would go to whatever lies behind it. */
  readonly keepsFocus?: boolean;
  readonly onTap?: (() => void) | undefined;
  readonly testId?: string | undefined;
}

export function IconButton({ icon, tooltip, label = tooltip, size = 24, keepsFocus, onTap, testId }: IconButtonProps) {
  return (
    <button
      type="button"
      className={styles.icon}
      title={tooltip}
      aria-label={label}
      disabled={!onTap && !keepsFocus}
      aria-disabled={!onTap}
      data-testid={testId}
      onClick={onTap}
    >
      {typeof icon === 'string' ? <Icon name={icon} size={size} /> : icon}
    </button>
  );
}

/** Turns while something of unknown length is under way. */
export function Spinner({ size = 24 }: { readonly size?: number }) {
  return (
    <svg className={styles.spinner} width={size} height={size} viewBox="0 0 24 24" fill="none" aria-hidden="true">
      <circle cx="12" cy="12" r="9.5" stroke="currentColor" strokeWidth="2.5" opacity="0.22" />
      <path d="M12 2.5a9.5 9.5 0 0 1 9.5 9.5" stroke="currentColor" strokeWidth="2.5" strokeLinecap="round" />
    </svg>
  );
}
