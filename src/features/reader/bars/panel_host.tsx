import type { ComponentType } from 'react';
import { HostedContents } from '../contents/hosted_contents.tsx';
import { HostedNotes } from '../notes/hosted_notes.tsx';
import { HostedProgress } from '../progress/hosted_progress.tsx';
import { HostedBrightness, HostedSettings, HostedTranslation } from '../settings/hosted_settings.tsx';
import type { ReaderPanel } from './reader_bars.ts';
import type { ReaderChromeProps } from './reader_chrome.tsx';

/** Each takes what it needs from the duty that owns it, and listens there. */
const panels: Record<ReaderPanel, ComponentType<ReaderChromeProps>> = {
  toc: HostedContents,
  notes: HostedNotes,
  progress: HostedProgress,
  brightness: HostedBrightness,
  font: HostedSettings,
  translation: HostedTranslation,
};

/** The panel of a name, joined to the screen. */
export function PanelHost({ panel, ...props }: ReaderChromeProps & { readonly panel: ReaderPanel }) {
  const Panel = panels[panel];
  return <Panel {...props} />;
}
