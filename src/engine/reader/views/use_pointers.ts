import { type RefObject, useEffect } from 'react';
import type { PointerPoint } from './page_gestures.ts';

/** Hears every finger that goes down on an element until it leaves the screen, wherever that is. */
export interface PointerListener {
  /** `target` is the innermost element below the finger. */
  down(point: PointerPoint, target: Element): void;
  move(point: PointerPoint): void;
  up(point: PointerPoint): void;
  /** The browser or the system has taken the finger over. */
  cancel(pointer: number): void;
}

/** A screen reader also presses what no finger can touch, and a click follows: that is no tap on the page. */
export function isInReach(target: Element): boolean {
  return getComputedStyle(target).pointerEvents !== 'none';
}

export function usePointers(area: RefObject<HTMLElement | null>, listener: PointerListener): void {
  useEffect(() => {
    const element = area.current!;
    const ending = new AbortController();
    const { signal } = ending;
    const held = new Set<number>();
    const lose = (pointer: number) => {
      if (held.delete(pointer)) listener.cancel(pointer);
    };
    const pointOf = (event: PointerEvent): PointerPoint => {
      const { left, top } = element.getBoundingClientRect();
      const position = { x: event.clientX - left, y: event.clientY - top };
      return { pointer: event.pointerId, position, time: event.timeStamp };
    };
    const onDown = (event: PointerEvent) => {
      const target = event.target as Element;
      if (event.button !== 0 || !isInReach(target)) return;
      // Fingers stay with the element by themselves, a mouse does not. A listener inside may have taken it away just now.
      if (target.isConnected) target.setPointerCapture(event.pointerId);
      held.add(event.pointerId);
      listener.down(pointOf(event), target);
    };
    element.addEventListener('pointerdown', onDown, { signal });
    element.addEventListener('pointermove', (event) => listener.move(pointOf(event)), { signal });
    const onUp = (event: PointerEvent) => {
      if (held.delete(event.pointerId)) listener.up(pointOf(event));
    };
    element.addEventListener('pointerup', onUp, { signal });
    // When what was touched has left the page, only the document hears of it.
    for (const type of ['pointercancel', 'lostpointercapture'] as const) {
      document.addEventListener(type, (event) => lose(event.pointerId), { signal });
    }
    // Else the browser makes a click of a tap, which would fall on whatever the tap has opened under the finger.
    const onTouchEnd = (event: TouchEvent) => {
      if (event.target instanceof HTMLCanvasElement && event.cancelable) event.preventDefault();
    };
    element.addEventListener('touchend', onTouchEnd, { signal, passive: false });
    return () => {
      ending.abort();
      held.forEach(lose);
    };
  }, [area, listener]);
}

/** Whether something between the touched element and `area` scrolls sideways by itself. */
export function scrollsSideways(target: Element, area: Element): boolean {
  for (let element: Element | null = target; element && element !== area; element = element.parentElement) {
    if (element.scrollWidth > element.clientWidth && /auto|scroll/.test(getComputedStyle(element).overflowX))
      return true;
  }
  return false;
}
