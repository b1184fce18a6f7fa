import { type PointerEvent, useCallback, useEffect, useRef } from 'react';
import { preventFling } from '../../../engine/reader/views/fingers/prevent_fling.ts';

const slop = 6;
/** A finger that went further than this up or down meant no tap. */
const tapSlop = 12;

/** Where a finger is on the element, from its left edge. */
export interface TrackPoint {
  readonly x: number;
  readonly width: number;
}

export interface SidewaysDrag {
  /** Not for a tap on a button inside the element. */
  readonly onTap?: (point: TrackPoint) => void;
  readonly onStart?: (point: TrackPoint) => void;
  readonly onMove: (point: TrackPoint) => void;
  /** With the last point that `onMove` got. */
  readonly onEnd?: (point: TrackPoint) => void;
  /** The browser took the finger away in the middle of a drag. */
  readonly onCancel?: (() => void) | undefined;
  /** Called as a drag begins; what it returns is called however the drag ends, also when the element goes. */
  readonly whileDragged?: (() => () => void) | undefined;
}

interface Press {
  readonly id: number;
  readonly x: number;
  readonly y: number;
  last?: TrackPoint;
  release?: (() => void) | undefined;
}

/**
 * The properties for an element with `touch-action: pan-y`. Nothing is reported before the finger has gone sideways or
 * lifted, so that scrolling across the element changes nothing.
 */
export function useSidewaysDrag(drag: SidewaysDrag) {
  const press = useRef<Press>(undefined);
  useEffect(() => () => press.current?.release?.(), []);

  const take = ({ pointerId }: PointerEvent): Press | undefined => {
    const taken = press.current;
    if (taken?.id !== pointerId) return undefined;
    press.current = undefined;
    taken.release?.();
    return taken;
  };

  return {
    ref: useCallback((element: HTMLDivElement) => preventFling(element, () => press.current?.last !== undefined), []),
    onPointerDown({ pointerId: id, clientX: x, clientY: y, button }: PointerEvent) {
      if (button === 0 && !press.current?.last) press.current = { id, x, y };
    },
    onPointerMove(event: PointerEvent) {
      const held = press.current;
      if (held?.id !== event.pointerId) return;
      const point = pointOf(event);
      if (!held.last) {
        const across = Math.abs(event.clientX - held.x);
        if (event.buttons === 0 || across <= Math.max(slop, Math.abs(event.clientY - held.y))) return;
        event.currentTarget.setPointerCapture(held.id);
        held.release = drag.whileDragged?.();
        drag.onStart?.(point);
      }
      held.last = point;
      drag.onMove(point);
    },
    onPointerUp(event: PointerEvent) {
      const held = take(event);
      if (!held) return;
      if (held.last) drag.onEnd?.(held.last);
      else if (Math.abs(event.clientY - held.y) <= tapSlop && !(event.target as Element).closest('button')) {
        drag.onTap?.(pointOf(event));
      }
    },
    onPointerCancel(event: PointerEvent) {
      if (take(event)?.last) drag.onCancel?.();
    },
  };
}

function pointOf({ currentTarget, clientX }: PointerEvent): TrackPoint {
  const { left, width } = currentTarget.getBoundingClientRect();
  return { x: clientX - left, width };
}
