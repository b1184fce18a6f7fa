/**
 * A ref for the chosen one of a positioned row that scrolls sideways.
 * Not `scrollIntoView`, which would also shift the page while it slides in.
 */
export function bringIntoSight(choice: HTMLElement | null): void {
  const row = choice?.parentElement;
  if (choice && row) row.scrollLeft = choice.offsetLeft - (row.clientWidth - choice.offsetWidth) / 2;
}
