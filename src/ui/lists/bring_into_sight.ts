import { clamp } from '../../common/clamp.ts';

/**
 * A ref for the chosen one of a positioned row that scrolls sideways. It stays in sight when the row becomes narrower.
 * Not `scrollIntoView`, which would also shift the page while it slides in.
 */
export function bringIntoSight(choice: HTMLElement | null): () => void {
  const row = choice!.parentElement!;
  let width = 0;
  const observer = new ResizeObserver(() => {
    // A tab that was hidden shows its row again as the reader has left it.
    if (row.clientWidth === 0 || row.clientWidth === width) return;
    width = row.clientWidth;
    const { offsetLeft: start, offsetWidth } = choice!;
    // No further than it takes: the second half of a double tap would choose what has come under the finger.
    row.scrollLeft = clamp(row.scrollLeft, start + offsetWidth - width, start);
  });
  observer.observe(row);
  return () => observer.disconnect();
}
