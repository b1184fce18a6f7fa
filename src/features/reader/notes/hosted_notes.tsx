import { useEffect } from 'react';
import { PanelDragHandle } from '../../../ui/layers/panel_drag.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import type { ReaderChromeProps } from '../bars/reader_chrome.tsx';
import { ReaderInlinePanelSurface } from '../panels/inline_panel_surface.tsx';
import { NotesState } from './notes_state.ts';
import { NotesView } from './notes_view.tsx';

/** The notes panel, joined to the screen. Bookmarks stand in the contents there. */
export function HostedNotes({ screen: { reading, marks, goToAnnotation }, theme }: ReaderChromeProps) {
  const context = useViewContext();
  const state = useOwned(
    () => new NotesState(context, { bookKey: reading.bookKey, showBookmarks: false, onChanged: marks.refresh }),
  );
  // Beside the sidebar the text stays in use.
  useEffect(() => marks.saved.listen(() => void state.load()), [marks, state]);
  return (
    <ReaderInlinePanelSurface themeColor={theme} testId="notes-inline-panel">
      <div style={{ paddingTop: 4 }}>
        <PanelDragHandle />
      </div>
      <NotesView state={state} theme={theme} onGoTo={goToAnnotation} />
    </ReaderInlinePanelSurface>
  );
}
