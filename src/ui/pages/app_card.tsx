/*
 * Draws a padded, rounded box around its children and leaves the element and the tap to
 * `Tappable`. Padding, margin and corner radius go inline, so each caller can set its own.
 */
import type { CSSProperties, ReactNode } from 'react';
import { Tappable } from '../controls/tappable.tsx';
import styles from './app_card.module.css';

export interface AppCardProps {
  /** CSS lengths or numbers of pixels. */
  readonly padding?: CSSProperties['padding'];
  readonly margin?: CSSProperties['margin'];
  readonly radius?: number;
  readonly onTap?: (() => void) | undefined;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/** The rounded surface that holds things belonging together. */
export function AppCard({ padding = 16, margin = 0, radius = 16, onTap, testId, children }: AppCardProps) {
  // The second class joins only when there is an `onTap`; a card without one has just `card`.
  const className = onTap ? `${styles.card} ${styles.tappable}` : styles.card;
  return (
    <Tappable className={className} style={{ padding, margin, borderRadius: radius }} onTap={onTap} testId={testId}>
      {children}
    </Tappable>
  );
}
