import { SerialQueue } from '../common/async/serial_queue.ts';

const steps = new SerialQueue();
let wanted = false;
let lock: WakeLockSentinel | undefined;

/** Keeps the screen from going dark while the app is in sight; false where the browser can't or won't. */
export async function keepScreenAwake(awake: boolean): Promise<boolean> {
  if (!('wakeLock' in navigator)) return false;
  wanted = awake;
  // The browser takes the lock back whenever the page is hidden.
  document.addEventListener('visibilitychange', settle);
  return settle();
}

const settle = () =>
  steps.run(async () => {
    try {
      if (!wanted) await lock?.release();
      else if (document.visibilityState === 'visible' && lock?.released !== false) {
        lock = await navigator.wakeLock.request('screen');
      }
      return true;
    } catch {
      // Refused, for example while the battery is low.
      return false;
    }
  });
