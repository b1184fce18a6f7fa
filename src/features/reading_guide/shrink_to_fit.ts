let observer: ResizeObserver | undefined;
const boxes = new WeakMap<Element, HTMLElement>();

/** A ref for a box whose only child is scaled down, never up, until it fits. */
export function shrinkToFit(box: HTMLElement | null): (() => void) | undefined {
  if (!box) return undefined;
  // One for all, and all reading before any writing: a list has hundreds, and each would force a layout of its own.
  observer ??= new ResizeObserver((entries) => {
    const changed = new Set(entries.map(({ target }) => boxes.get(target)!));
    const scales = [...changed].map(({ clientWidth, clientHeight, firstElementChild }) => {
      const child = firstElementChild as HTMLElement;
      return [child, Math.min(1, clientWidth / child.offsetWidth, clientHeight / child.offsetHeight)] as const;
    });
    for (const [child, scale] of scales) child.style.scale = String(scale);
  });
  const watched = [box, box.firstElementChild!];
  for (const element of watched) {
    boxes.set(element, box);
    observer.observe(element);
  }
  return () => watched.forEach((element) => observer?.unobserve(element));
}
