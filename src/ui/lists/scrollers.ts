const known = new WeakMap<Element, readonly Element[]>();

/** The elements that scroll this one, from the nearest outwards. Remembered: a thousand covers ask for the same. */
export function scrollersAround({ parentElement: parent }: Element): readonly Element[] {
  if (!parent) return [];
  let scrollers = known.get(parent);
  if (!scrollers) {
    const outer = scrollersAround(parent);
    scrollers = scrolls(parent) ? [parent, ...outer] : outer;
    known.set(parent, scrollers);
  }
  return scrollers;
}

/** The nearest of them as the styles are now: a column may scroll on a wide screen only. */
export function nearestScroller({ parentElement: parent }: Element): Element | undefined {
  if (!parent) return undefined;
  return scrolls(parent) ? parent : nearestScroller(parent);
}

function scrolls(element: Element): boolean {
  return /auto|scroll/.test(getComputedStyle(element).overflow);
}
