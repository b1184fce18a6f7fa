import { afterNextFrame } from '../../../platform/frame_clock.ts';

/** For what can wait until the frame that shows a new page is drawn. Node has no frames, there it is a moment later. */
export function afterFrame(): Promise<void> {
  return new Promise((resolve) => {
    if (typeof requestAnimationFrame === 'function') afterNextFrame(resolve);
    else setTimeout(resolve);
  });
}
