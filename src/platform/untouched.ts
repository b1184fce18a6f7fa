const signs = ['pointerdown', 'pointermove', 'keydown', 'wheel', 'scroll'];

/** Waits until nobody has touched the page for so long, and nothing on it has scrolled: what holds it up may come then. */
export function untouchedFor(milliseconds: number): Promise<void> {
  return new Promise((resolve) => {
    const watching = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(() => {
        watching.abort();
        resolve();
      }, milliseconds);
    };
    for (const sign of signs) addEventListener(sign, wait, { capture: true, passive: true, signal: watching.signal });
    wait();
  });
}
