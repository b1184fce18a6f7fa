import type { ReactNode } from 'react';
import type { ReaderThemeColor } from '../../../engine/settings/reader_options.ts';
import styles from './inline_panel_surface.module.css';
import { readerPanelProperties } from './reader_panel_style.ts';

export interface ReaderInlinePanelSurfaceProps {
  readonly themeColor: ReaderThemeColor;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/** What a panel lies on; everything inside takes its colours from the reading theme. */
export function ReaderInlinePanelSurface({
  themeColor,
  className = '',
  testId,
  children,
}: ReaderInlinePanelSurfaceProps) {
  return (
    <div className={`${styles.surface} ${className}`} style={readerPanelProperties(themeColor)} data-testid={testId}>
      {children}
    </div>
  );
}
