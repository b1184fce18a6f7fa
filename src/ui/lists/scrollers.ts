const known = new WeakMap<Element, readonly Element[]>();

/** The elements that scroll this one, from the nearest outwards. Remembered: a thousand covers ask for the same. */
export function scrollersAround({ parentElement: parent }: Element): readonly Element[] {
  if (!parent) return [];
  let scrollers = known.get(parent);
  if (!scrollers) {
    const outer = scrollersAround(parent);
    scrollers = /auto|scroll/.test(getComputedStyle(parent).overflow) ? [parent, ...outer] : outer;
    known.set(parent, scrollers);
  }
  return scrollers;
}
