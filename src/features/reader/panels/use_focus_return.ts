import { useLayoutEffect, useState } from 'react';

/**
 * When what keys have opened closes, the focus goes back to the control that opened it. That one is known by its key,
 * since it has mostly been drawn anew by then. `opened` is what is open, false or undefined for nothing; `entry` is the
 * key of the control that takes the focus meanwhile.
 */
export function useFocusReturn(opened: unknown, entry?: string): void {
  const [last, setLast] = useState<{ opened: unknown; opener?: string | undefined }>({ opened });
  // While drawing: afterwards the opener may be gone.
  if (opened !== last.opened) setLast({ opened, opener: opened ? keyOfFocus() : last.opener });
  useLayoutEffect(() => {
    const key = last.opened ? entry : last.opener;
    if (last.opener === undefined || key === undefined || !isFocusLost()) return;
    const page = document.querySelector<HTMLElement>('[data-route]:not([inert])');
    page?.querySelector<HTMLElement>(`[data-testid="${key}"]`)?.focus();
    if (isFocusLost()) page?.focus();
  }, [last, entry]);
}

function keyOfFocus(): string | undefined {
  return document.querySelector<HTMLElement>(':focus-visible')?.dataset['testid'];
}

function isFocusLost(): boolean {
  const focused = document.activeElement as HTMLElement;
  return focused.tabIndex < 0 || focused.closest('[inert], [hidden]') !== null;
}
