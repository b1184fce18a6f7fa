import { type RefObject, useEffect, useState } from 'react';

/**
 * True once an element that is to go has made its last movement. Not `transitionend`: a slide that is turned round at its
 * start sends none, nor does reduced motion.
 */
export function useHasLeft(element: RefObject<HTMLElement | null>, isLeaving: boolean): boolean {
  const [hasLeft, setHasLeft] = useState(isLeaving);
  if (hasLeft && !isLeaving) setHasLeft(false);
  useEffect(() => {
    if (!isLeaving || hasLeft) return undefined;
    let isCurrent = true;
    const movements = element.current?.getAnimations() ?? [];
    void Promise.allSettled(movements.map(({ finished }) => finished)).then(() => isCurrent && setHasLeft(true));
    return () => {
      isCurrent = false;
    };
  }, [element, isLeaving, hasLeft]);
  return hasLeft && isLeaving;
}
