import { clamp } from '../../common/clamp.ts';

/**
 * A ref for the chosen one of a positioned row that scrolls sideways.
 * Not `scrollIntoView`, which would also shift the page while it slides in.
 */
export function bringIntoSight(choice: HTMLElement | null): void {
  const row = choice?.parentElement;
  if (!choice || !row) return;
  const { offsetLeft: start, offsetWidth: width } = choice;
  // No further than it takes: the second half of a double tap would choose what has come under the finger.
  row.scrollLeft = clamp(row.scrollLeft, start + width - row.clientWidth, start);
}
