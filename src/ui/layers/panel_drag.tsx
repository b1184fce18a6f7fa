import type { ReactNode } from 'react';
import styles from './panel_drag.module.css';

/** The bar that says: this can be dragged. */
export function PanelDragHandle() {
  return <div className={styles.handle} aria-hidden="true" />;
}

/** Cuts the content off at the bottom instead of squeezing it below `minExtent`, while a sheet is dragged smaller. */
export function PanelDragViewport({
  minExtent,
  children,
}: {
  readonly minExtent: number;
  readonly children: ReactNode;
}) {
  return (
    <div className={styles.viewport}>
      <div className={styles.content} style={{ minHeight: minExtent }}>
        {children}
      </div>
    </div>
  );
}
