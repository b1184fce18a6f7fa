import { type ReactNode, type TouchEvent, useEffect, useRef } from 'react';
import type { Offset } from '../../../common/geometry.ts';
import { VelocityTracker } from '../../../engine/reader/views/fingers/velocity_tracker.ts';
import styles from './anchor_card_frame.module.css';
import type { AnchorPlacement } from './card_placement.ts';

/** Pixels a second. */
const flingSpeed = 120;

interface AnchorCardFrameProps {
  readonly placement: AnchorPlacement;
  /** What screen readers call it. */
  readonly label: string;
  readonly onClose: () => void;
  readonly children: ReactNode;
}

/** The raised surface around a card. Its content scrolls; a fling down from the content's top closes it. */
export function AnchorCardFrame({ placement, label, onClose, children }: AnchorCardFrameProps) {
  const frame = useRef<HTMLDivElement>(null);
  const pull = useRef<VelocityTracker>(undefined);

  useEffect(() => {
    const before = document.activeElement;
    // Focusing lays the page out, which the next frame does anyway.
    const next = requestAnimationFrame(() => frame.current?.focus({ preventScroll: true }));
    return () => {
      cancelAnimationFrame(next);
      if (before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, []);

  // Touch events: pointer events are cancelled as soon as the browser takes the finger for scrolling.
  const onTouchStart = (event: TouchEvent) => {
    pull.current = event.touches.length === 1 && frame.current!.scrollTop <= 0 ? new VelocityTracker() : undefined;
    onTouchMove(event);
  };
  const onTouchMove = (event: TouchEvent) => {
    if (frame.current!.scrollTop > 0) pull.current = undefined;
    pull.current?.add({ x: event.touches[0]!.clientX, y: event.touches[0]!.clientY }, event.timeStamp);
  };
  const onTouchEnd = (event: TouchEvent) => {
    if (pull.current && isFlingDown(pull.current.at(event.timeStamp))) onClose();
  };

  return (
    <div
      ref={frame}
      className={placement.top === undefined ? `${styles.frame} ${styles.above}` : styles.frame}
      style={{ ...placement }}
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      data-testid="reader-translation-card"
      onTouchStart={onTouchStart}
      onTouchMove={onTouchMove}
      onTouchEnd={onTouchEnd}
    >
      {children}
    </div>
  );
}

function isFlingDown({ x, y }: Offset): boolean {
  return y > flingSpeed && y > Math.abs(x);
}
