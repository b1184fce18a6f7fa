import { type RefObject, useLayoutEffect, useState } from 'react';
import { scrollersAround } from './scrollers.ts';

/** So far ahead that what loads is there before a quick scroll brings it in. */
const margin = 700;

const watchers = new WeakMap<Element, (inSight: boolean) => void>();
const observers = new WeakMap<Element, IntersectionObserver>();

function observerIn(root: Element): IntersectionObserver {
  let observer = observers.get(root);
  if (!observer) {
    const tell: IntersectionObserverCallback = (entries) => {
      for (const { target, isIntersecting } of entries) watchers.get(target)?.(isIntersecting);
    };
    // The second margin is for rows and columns that scroll within the page.
    const margins = { rootMargin: `${margin}px`, scrollMargin: `${margin}px ${margin / 2}px` };
    observers.set(root, (observer = new IntersectionObserver(tell, { root, ...margins })));
  }
  return observer;
}

function looksNear(element: Element): boolean {
  const { top, bottom, left, right } = element.getBoundingClientRect();
  return bottom > -margin && top < innerHeight + margin && right > 0 && left < innerWidth;
}

/**
 * Whether the element is on the screen or near it; right from the first frame on. That first answer is a narrow guess,
 * and the next frame may take it back: what is costly to drop and make again is `nearAtFirst` instead.
 */
export function useInSight(ref: RefObject<Element | null>, { nearAtFirst = false } = {}): boolean {
  const [inSight, setInSight] = useState(nearAtFirst);
  useLayoutEffect(() => {
    const element = ref.current!;
    const root = scrollersAround(element).at(-1);
    setInSight(!root || nearAtFirst || looksNear(element));
    if (!root) return;
    watchers.set(element, setInSight);
    const observer = observerIn(root);
    observer.observe(element);
    return () => observer.unobserve(element);
  }, [ref, nearAtFirst]);
  return inSight;
}
