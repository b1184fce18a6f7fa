import { type RefObject, useLayoutEffect, useRef } from 'react';

/** The ref for a page's scroller, which returns to its top for each new `content`. */
export function useFreshScroller(content: unknown): RefObject<HTMLDivElement | null> {
  const scroller = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => void scroller.current?.scrollTo({ top: 0 }), [content]);
  return scroller;
}
