import { clamp } from '../../common/clamp.ts';
import { prefersReducedMotion } from '../reduced_motion.ts';

const slop = 6;
/** Pixels a millisecond from which a release counts as a throw. */
const throwSpeed = 0.5;
/** Milliseconds after which a finger that no longer moves throws nothing. */
const restingTime = 80;
const settleDuration = 260;
/** A finger that begins on one of these drags it, not the sheet. */
const ownDrags = '[data-own-drag], input, textarea';

export interface SheetDragTarget {
  readonly sheet: HTMLElement;
  readonly barrier: HTMLElement;
  /** Heights in pixels at which the sheet may rest, rising. */
  stops(): readonly number[];
  /** Gives the sheet the height of this stop. */
  rest(index: number): void;
  /** It must not close now. */
  stays?(): boolean;
  close(): void;
}

/** The stop at which a sheet comes to rest: the next one in the direction of a throw, else the nearest. */
export function restingStop(stops: readonly number[], height: number, speed: number): number {
  if (speed > throwSpeed) return stops.findLast((stop) => stop < height) ?? 0;
  if (speed < -throwSpeed) return stops.find((stop) => stop > height) ?? stops.at(-1)!;
  return stops.reduce((best, stop) => (Math.abs(stop - height) < Math.abs(best - height) ? stop : best));
}

/**
 * Lets a sheet follow the finger. While it moves it has its greatest height and lies partly below the edge, so that its
 * content is cut off and not laid out again. Returns the function that ends it.
 */
export function followFinger(target: SheetDragTarget): () => void {
  const { sheet, barrier } = target;
  let start: { readonly x: number; readonly y: number } | undefined;
  let dragging = false;
  let stops: readonly number[] = [];
  let greatest = 0;
  let startHeight = 0;
  let height = 0;
  let last = { y: 0, time: 0, speed: 0 };
  let settling: ReturnType<typeof setTimeout> | undefined;

  const place = (duration: number) => {
    const timing = prefersReducedMotion() ? '0s' : `${duration}ms cubic-bezier(0.2, 0.8, 0.2, 1)`;
    sheet.style.transition = `translate ${timing}`;
    sheet.style.translate = `0 ${greatest - height}px`;
    barrier.style.transition = `opacity ${timing}`;
    barrier.style.opacity = `${Math.min(1, height / stops[0]!)}`;
  };
  const letGo = () => {
    sheet.style.transition = 'none';
    for (const property of ['translate', 'height']) sheet.style.removeProperty(property);
    // The style sheet's own movement must not set in for what has just been taken away.
    sheet.getBoundingClientRect();
    sheet.style.removeProperty('transition');
    for (const property of ['transition', 'opacity']) barrier.style.removeProperty(property);
  };

  const begin = (x: number, y: number, { timeStamp: time }: Event) => {
    start = { x, y };
    last = { y, time, speed: 0 };
  };

  /** Whether the movement belongs to the sheet; decided at its first step. */
  const takesOver = (x: number, y: number, from: EventTarget | null): boolean => {
    const dx = x - start!.x;
    const dy = y - start!.y;
    if (Math.abs(dx) > Math.abs(dy)) return false;
    const shown = sheet.parentElement!.getBoundingClientRect().bottom - sheet.getBoundingClientRect().top;
    stops = target.stops();
    greatest = stops.at(-1)!;
    if (dy > 0 ? isScrolled(from, sheet) : shown >= greatest - 1) return false;
    clearTimeout(settling);
    startHeight = height = shown;
    sheet.style.height = `${greatest}px`;
    return true;
  };

  /** True when the sheet has taken the movement. */
  const move = (x: number, y: number, { target: from, timeStamp: time }: Event): boolean => {
    if (!start) return false;
    if (!dragging) {
      if (!takesOver(x, y, from)) {
        start = undefined;
        return false;
      }
      dragging = true;
    }
    if (time > last.time) last = { y, time, speed: (y - last.y) / (time - last.time) };
    height = clamp(startHeight - (y - start.y), 0, greatest);
    place(0);
    return true;
  };

  const end = ({ timeStamp: time }: Event) => {
    start = undefined;
    if (!dragging) return;
    dragging = false;
    const speed = time - last.time > restingTime ? 0 : last.speed;
    height = restingStop([0, ...stops], height, speed);
    if (height === 0 && target.stays?.()) height = stops[0]!;
    if (height === 0) {
      target.close();
      return;
    }
    place(settleDuration);
    settling = setTimeout(() => {
      target.rest(stops.indexOf(height));
      letGo();
    }, settleDuration);
  };

  const stopFollowing = followDrag(sheet, { begin, move, end });
  return () => {
    clearTimeout(settling);
    stopFollowing();
  };
}

export interface DragListener {
  begin(x: number, y: number, event: Event): void;
  /** True keeps the browser from scrolling. */
  move(x: number, y: number, event: Event): boolean;
  end(event: Event): void;
}

/**
 * One finger on an element, or the mouse beside its controls, until the browser or a control has taken it. Touch events,
 * because only they can leave a movement to a list halfway. Returns the function that ends it.
 */
export function followDrag(element: HTMLElement, listener: DragListener): () => void {
  let mouse: { readonly x: number; readonly y: number; hasMoved: boolean } | undefined;
  let isTaken = false;

  const onTouchStart = (event: TouchEvent) => {
    const [touch, other] = event.touches;
    isTaken = false;
    if (other) listener.end(event);
    else if (!(event.target as Element).closest(ownDrags)) listener.begin(touch!.clientX, touch!.clientY, event);
  };
  const onTouchMove = (event: TouchEvent) => {
    const { clientX, clientY } = event.touches[0]!;
    if (!isTaken && (!event.cancelable || event.defaultPrevented)) return listener.end(event);
    isTaken = listener.move(clientX, clientY, event);
    if (isTaken && event.cancelable) event.preventDefault();
  };

  const onPointerDown = (event: PointerEvent) => {
    const holdsControl = (event.target as Element).closest(`button, a, [role=button], ${ownDrags}`);
    if (event.pointerType !== 'mouse' || event.button !== 0 || holdsControl) return;
    mouse = { x: event.clientX, y: event.clientY, hasMoved: false };
    listener.begin(mouse.x, mouse.y, event);
  };
  const onPointerMove = (event: PointerEvent) => {
    if (event.pointerType !== 'mouse' || !mouse) return;
    mouse.hasMoved ||= Math.hypot(event.clientX - mouse.x, event.clientY - mouse.y) >= slop;
    if (mouse.hasMoved) listener.move(event.clientX, event.clientY, event);
  };
  const onPointerUp = (event: PointerEvent) => {
    if (event.pointerType !== 'mouse' || !mouse) return;
    mouse = undefined;
    listener.end(event);
  };

  const ending = new AbortController();
  const { signal } = ending;
  element.addEventListener('touchstart', onTouchStart, { passive: true, signal });
  element.addEventListener('touchmove', onTouchMove, { passive: false, signal });
  element.addEventListener('touchend', listener.end, { signal });
  element.addEventListener('touchcancel', listener.end, { signal });
  element.addEventListener('pointerdown', onPointerDown, { signal });
  window.addEventListener('pointermove', onPointerMove, { signal });
  window.addEventListener('pointerup', onPointerUp, { signal });
  return () => ending.abort();
}

/** Something between the touched element and the sheet is not at its top: the movement scrolls it. */
export function isScrolled(from: EventTarget | null, sheet: HTMLElement): boolean {
  for (let element = from as Element | null; element && element !== sheet; element = element.parentElement) {
    if (element.scrollTop > 0) return true;
  }
  return false;
}
