import { type PointerEvent as ReactPointerEvent, useRef } from 'react';
import { type Offset, rectContains } from '../../../common/geometry.ts';
import type { ReaderEngine } from '../../../engine/reader/reader_engine.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './edge_handle.module.css';
import type { ReaderBars } from './reader_bars.ts';

/** A finger that has gone so far is not tapping. */
const slop = 8;

interface EdgeHandleProps {
  readonly bars: ReaderBars;
  readonly engine: ReaderEngine;
}

/** The mark at the right edge that brings the bars back. */
export function EdgeHandle({ bars, engine }: EdgeHandleProps) {
  const { tr } = useViewContext();
  const isForText = useRef(false);
  const onPointerDown = async (event: ReactPointerEvent<HTMLElement>) => {
    isForText.current = false;
    const pass = passDragOn(event);
    if (await isOnText(engine, { x: event.clientX, y: event.clientY })) isForText.current = pass();
  };
  return (
    <button
      type="button"
      className={styles.handle}
      aria-label={tr('显示菜单', 'Show menu')}
      data-page-keys
      data-testid="chrome-edge-handle"
      onPointerDown={(event) => void onPointerDown(event)}
      // Else the browser makes a click of the tap.
      onTouchEnd={(event) => isForText.current && event.preventDefault()}
      onClick={() => bars.setShown(true)}
    />
  );
}

/**
 * The handle lies where the right thumb begins its swipes: those belong to the page below. Gives what passes the finger
 * on at once, while it is still down.
 */
function passDragOn({ currentTarget: handle, nativeEvent: down }: ReactPointerEvent<HTMLElement>): () => boolean {
  // The page would take the handle's loss of the finger for its own.
  handle.releasePointerCapture(down.pointerId);
  const ending = new AbortController();
  const { signal } = ending;
  const pass = () => {
    if (signal.aborted) return false;
    ending.abort();
    const below = document.elementsFromPoint(down.clientX, down.clientY).find((element) => element !== handle);
    below?.dispatchEvent(new PointerEvent('pointerdown', down));
    return true;
  };
  const onMove = ({ pointerId, clientX, clientY }: PointerEvent) => {
    if (pointerId === down.pointerId && Math.hypot(clientX - down.clientX, clientY - down.clientY) >= slop) pass();
  };
  addEventListener('pointermove', onMove, { signal, capture: true });
  for (const type of ['pointerup', 'pointercancel']) addEventListener(type, () => ending.abort(), { signal });
  return pass;
}

/**
 * The ends of lines lie under the handle too. Only a letter right below the finger counts: the page also follows links
 * from beside them, and would take the handle's own mark. All this is known before the browser tells of anything else.
 */
async function isOnText(engine: ReaderEngine, point: Offset): Promise<boolean> {
  const fragments = engine.visibleFragments;
  const hit = fragments.length > 0 ? await engine.createHitTester(fragments).hit(point, 'word') : undefined;
  return hit !== undefined && rectContains(hit.rect, point);
}
