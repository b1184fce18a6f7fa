import type { ComponentType } from 'react';
import type { ReaderPanel } from './reader_bars.ts';
import type { ReaderChromeProps } from './reader_chrome.tsx';

/** Each takes what it needs from the duty that owns it, and listens there. */
const panels: Partial<Record<ReaderPanel, ComponentType<ReaderChromeProps>>> = {};

/** The panel of a name, joined to the screen. */
export function PanelHost({ panel, ...props }: ReaderChromeProps & { readonly panel: ReaderPanel }) {
  const Panel = panels[panel];
  return Panel ? <Panel {...props} /> : <div data-testid="no-inline-panel" />;
}
