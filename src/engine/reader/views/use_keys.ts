import { type RefObject, useEffect } from 'react';
import { useViewContext } from '../../../ui/view_context.ts';

/** The keys that views know. */
export interface KeyPress {
  readonly key: string;
  readonly shiftKey: boolean;
}

/**
 * Hears keys while nothing lies over the page and nothing beside the view is being used. A button on which the focus
 * may rest while one reads says so with `data-page-keys`.
 */
export function useKeys(area: RefObject<HTMLElement | null>, onKey: (press: KeyPress) => void): void {
  const context = useViewContext();
  useEffect(() => {
    const listen = (event: KeyboardEvent) => {
      const target = event.target as Element;
      const element = area.current;
      if (event.repeat || event.isComposing || !element || !context.isTopRoute) return;
      // Such combinations are the browser's: Alt with an arrow goes through its history.
      if (event.altKey || event.ctrlKey || event.metaKey) return;
      if (target.closest('input, textarea, select, [contenteditable]')) return;
      if (target.closest('button') && (event.key === ' ' || event.key === 'Enter')) return;
      if (target.contains(element) || element.contains(target) || target.matches('[data-page-keys]')) onKey(event);
    };
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, [area, context, onKey]);
}
