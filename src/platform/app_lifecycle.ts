import { ValueNotifier } from '../common/change_notifier.ts';
import { Emitter } from '../common/emitter.ts';

/** `detached`: the app is ending, or another window has taken over its data. What isn't stored now is lost. */
export type AppLifecycleState = 'resumed' | 'hidden' | 'detached';

/** Whether the reader has the app in sight. */
export const appLifecycle = new ValueNotifier<AppLifecycleState>('resumed');

/** Asks to let go of what can be made again. Browsers don't tell that memory is short, but freeze a page before they drop it. */
export const memoryNotices = new Emitter<void>();

/** Called once at start. */
export function followPageVisibility(): void {
  const update = () => {
    if (appLifecycle.value !== 'detached') appLifecycle.value = document.visibilityState === 'visible' ? 'resumed' : 'hidden';
  };
  document.addEventListener('visibilitychange', update);
  document.addEventListener('freeze', () => memoryNotices.emit());
  // A page may come back from the browser's memory as it was left.
  addEventListener('pagehide', () => (appLifecycle.value = 'hidden'));
  addEventListener('pageshow', update);
  update();
}
