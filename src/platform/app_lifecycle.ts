import { Emitter } from '../common/async/emitter.ts';
import { ValueNotifier } from '../common/change_notifier.ts';

/** `detached`: another window has taken over the data, and nothing can be stored here any more. */
export type AppLifecycleState = 'resumed' | 'hidden' | 'detached';

/** Whether the reader has the app in sight. Whoever keeps something unstored stores it when this leaves `resumed`. */
export const appLifecycle = new ValueNotifier<AppLifecycleState>('resumed');

/** Asks to let go of what can be made again. Browsers don't tell that memory is short, but freeze a page before they drop it. */
export const memoryNotices = new Emitter<void>();

/** The device has a network again. */
export const networkReturns = new Emitter<void>();

/** Called once at start. */
export function followPageVisibility(): void {
  document.addEventListener('visibilitychange', update);
  document.addEventListener('freeze', () => memoryNotices.emit());
  addEventListener('online', () => networkReturns.emit());
  addEventListener('pagehide', pause);
  // A page may come back from the browser's memory as it was left.
  addEventListener('pageshow', update);
  update();
}

/** Has everything stored, as another window is about to take over; should it not, the app goes on. */
export function pauseBriefly(): void {
  pause();
  setTimeout(update, 3000);
}

function update(): void {
  if (appLifecycle.value !== 'detached')
    appLifecycle.value = document.visibilityState === 'visible' ? 'resumed' : 'hidden';
}

function pause(): void {
  if (appLifecycle.value !== 'detached') appLifecycle.value = 'hidden';
}
