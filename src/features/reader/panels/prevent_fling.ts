/**
 * Keeps a finger's movement from the browser while it drags the element. `touch-action` alone stops the scrolling, but
 * a quick drag still ends in an unseen fling, and Chromium spends the next tap on stopping that.
 * Returns the function that ends it.
 */
export function preventFling(element: HTMLElement, isDragging: () => boolean): () => void {
  const listen = (event: TouchEvent) => {
    if (event.cancelable && isDragging()) event.preventDefault();
  };
  element.addEventListener('touchmove', listen, { passive: false });
  return () => element.removeEventListener('touchmove', listen);
}
