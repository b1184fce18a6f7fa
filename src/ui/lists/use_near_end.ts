import { type RefCallback, useEffect, useEffectEvent, useState } from 'react';
import { nearestScroller } from './scrollers.ts';

/**
 * Gives the ref for an element at a list's end, and calls `onNear` while that is within `distance` of the screen: when
 * it gets there, at each scroll, and for each new `items`, since a list that fits its window never scrolls.
 */
export function useNearEnd(onNear: () => unknown, items: unknown, distance = 480): RefCallback<Element> {
  const [end, setEnd] = useState<Element | null>(null);
  const tell = useEffectEvent(onNear);
  useEffect(() => {
    if (!end) return;
    const root = nearestScroller(end);
    let near = false;
    const look = () => void (near && tell());
    const observer = new IntersectionObserver(
      (entries) => {
        near = entries.at(-1)!.isIntersecting;
        look();
      },
      { root, rootMargin: `${distance}px` },
    );
    observer.observe(end);
    root?.addEventListener('scroll', look, { passive: true });
    return () => {
      observer.disconnect();
      root?.removeEventListener('scroll', look);
    };
  }, [end, items, distance]);
  return setEnd;
}
