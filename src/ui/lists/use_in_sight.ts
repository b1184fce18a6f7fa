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

/** Whether the element is on the screen or near it; right from the first frame on. */
export function useInSight(ref: RefObject<Element | null>): boolean {
  const [inSight, setInSight] = useState(false);
  useLayoutEffect(() => {
    const element = ref.current!;
    const root = scrollersAround(element).at(-1);
    const { top, bottom, left, right } = element.getBoundingClientRect();
    setInSight(!root || (bottom > -margin && top < innerHeight + margin && right > 0 && left < innerWidth));
    if (!root) return;
    watchers.set(element, setInSight);
    const observer = observerIn(root);
    observer.observe(element);
    return () => observer.unobserve(element);
  }, [ref]);
  return inSight;
}
