import { Fragment, type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { IconButton } from '../../../ui/controls/buttons.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { panelNames } from './panel_names.ts';
import styles from './panel_slot.module.css';
import { isDirectory, type PanelOpening, type ReaderPanel } from './reader_bars.ts';
import { followPull } from './slot_drag.ts';
import { useHasLeft } from './use_has_left.ts';

export interface ReaderSheetSlotProps {
  readonly opening: PanelOpening | undefined;
  readonly isSidebar: boolean;
  /** The reader wants the panel gone; it stays where it is until `opening` says so. */
  readonly onDismiss: () => void;
  readonly children: (panel: ReaderPanel) => ReactNode;
}

/**
 * The place of the open panel: a sheet over the keys, or the sidebar. It is one element for both, so that a panel keeps
 * its text, focus and scrolling when the screen turns. A panel that was closed stays until it has slid out.
 */
export function ReaderSheetSlot({ opening, isSidebar, onDismiss, children }: ReaderSheetSlotProps) {
  const { tr } = useViewContext();
  const reveal = useRef<HTMLDivElement>(null);
  const sheet = useRef<HTMLDivElement>(null);
  const [last, setLast] = useState(opening && { opening, isSidebar });
  if (opening && (opening !== last?.opening || isSidebar !== last.isSidebar)) setLast({ opening, isSidebar });
  const hasLeft = useHasLeft(reveal, !opening);
  const shown = opening ?? (hasLeft || last?.isSidebar ? undefined : last?.opening);

  const dismiss = useEffectEvent(onDismiss);
  useEffect(() => (isSidebar ? undefined : followPull(sheet.current!, dismiss)), [isSidebar]);
  useLayoutEffect(() => {
    if (!opening) return;
    // The last panel may have been pulled away.
    sheet.current!.removeAttribute('style');
    // The panel stands before its key, from which Tab would lead away.
    sheet.current!.focus({ preventScroll: true });
  }, [opening]);
  // A page inside the panel takes the place of the button that led to it.
  useLayoutEffect(() => {
    if (opening && document.activeElement === document.body) sheet.current!.focus({ preventScroll: true });
  });

  return (
    <div
      className={isSidebar ? styles.sidebar : styles.slot}
      data-tall={isDirectory(shown?.panel)}
      data-testid={isSidebar ? `reader-${opening?.panel}-side-panel` : undefined}
    >
      <div ref={reveal} className={styles.reveal} inert={!opening}>
        <div
          ref={sheet}
          className={styles.sheet}
          role={shown && 'group'}
          aria-label={shown && tr(...panelNames[shown.panel])}
          tabIndex={-1}
        >
          {isSidebar && <SidebarHeader panel={opening?.panel} onClose={onDismiss} />}
          {shown && <Fragment key={shown.id}>{children(shown.panel)}</Fragment>}
        </div>
      </div>
    </div>
  );
}

function SidebarHeader({ panel, onClose }: { readonly panel: ReaderPanel | undefined; readonly onClose: () => void }) {
  const { tr } = useViewContext();
  return (
    <header className={styles.header}>
      <h2>{panel === 'toc' ? tr('目录与书签', 'Contents & bookmarks') : tr('笔记', 'Notes')}</h2>
      <IconButton
        icon="close"
        tooltip={tr('关闭侧栏', 'Close sidebar')}
        testId="reader-sidebar-close"
        onTap={onClose}
      />
    </header>
  );
}
