import { useEffect } from 'react';
import { useViewContext } from './view_context.ts';

/** Lets Escape reach the page's back handlers. On the window: the focus may lie on the page's frame, or nowhere. */
export function useEscape(): void {
  const { route } = useViewContext();
  useEffect(() => {
    const listen = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing || !route.isTop) return;
      if (route.askBackHandlers('escape')) event.preventDefault();
    };
    addEventListener('keydown', listen);
    return () => removeEventListener('keydown', listen);
  }, [route]);
}
