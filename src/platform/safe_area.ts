import { ValueNotifier } from '../common/change_notifier.ts';
import { type EdgeInsets, zeroInsets } from '../common/geometry.ts';

/** What notches, rounded corners and the system's own bars cover of the page. */
export const safeAreaInsets = new ValueNotifier<EdgeInsets>(zeroInsets);

/** Called once at start. Style sheets use `env(safe-area-inset-…)`; this is for code that lays out by itself. */
export function measureSafeArea(): void {
  const clear = document.createElement('div');
  const edge = (side: string) => `env(safe-area-inset-${side}, 0px)`;
  clear.style.cssText = `position: fixed; visibility: hidden; pointer-events: none;
    inset: ${edge('top')} ${edge('right')} ${edge('bottom')} ${edge('left')}`;
  document.body.append(clear);
  new ResizeObserver(() => {
    const style = getComputedStyle(clear);
    const [top, right, bottom, left] = [style.top, style.right, style.bottom, style.left].map(
      (side) => parseFloat(side) || 0,
    );
    const next: EdgeInsets = { top: top!, right: right!, bottom: bottom!, left: left! };
    const last = safeAreaInsets.value;
    const changed = (Object.keys(next) as (keyof EdgeInsets)[]).some((side) => next[side] !== last[side]);
    if (changed) safeAreaInsets.value = next;
  }).observe(clear);
}
