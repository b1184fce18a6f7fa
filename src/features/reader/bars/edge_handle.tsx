import type { PointerEvent as ReactPointerEvent } from 'react';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './edge_handle.module.css';
import type { ReaderBars } from './reader_bars.ts';

/** A finger that has gone so far is not tapping. */
const slop = 8;

/** The mark at the right edge that brings the bars back. */
export function EdgeHandle({ bars }: { readonly bars: ReaderBars }) {
  const { tr } = useViewContext();
  return (
    <button
      type="button"
      className={styles.handle}
      aria-label={tr('显示菜单', 'Show menu')}
      data-page-keys
      data-testid="chrome-edge-handle"
      onPointerDown={passDragOn}
      onClick={() => bars.setShown(true)}
    />
  );
}

/** The handle lies where the right thumb begins its swipes: those belong to the page below. */
function passDragOn({ currentTarget: handle, nativeEvent: down }: ReactPointerEvent<HTMLElement>): void {
  // The page would take the handle's loss of the finger for its own.
  handle.releasePointerCapture(down.pointerId);
  const ending = new AbortController();
  const { signal } = ending;
  const onMove = ({ pointerId, clientX, clientY }: PointerEvent) => {
    if (pointerId !== down.pointerId || Math.hypot(clientX - down.clientX, clientY - down.clientY) < slop) return;
    ending.abort();
    const below = document.elementsFromPoint(down.clientX, down.clientY).find((element) => element !== handle);
    below?.dispatchEvent(new PointerEvent('pointerdown', down));
  };
  addEventListener('pointermove', onMove, { signal, capture: true });
  for (const type of ['pointerup', 'pointercancel']) addEventListener(type, () => ending.abort(), { signal });
}
