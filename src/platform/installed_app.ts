const script = '/service_worker.js';
const patience = 2000;

/**
 * Called at start, before anything shows, in the one window that may run the app: others would go on with files of two
 * versions. Answers true when a newer version has taken over and the page loads again.
 */
export async function switchToNewVersion(): Promise<boolean> {
  try {
    const workers = navigator.serviceWorker;
    if (!workers?.controller) return false;
    const waiting = (await workers.getRegistration())?.waiting;
    if (!waiting) return false;
    const reloads = new Promise<boolean>((resolve) => {
      // However late it comes: from then on the files are the new version's.
      workers.addEventListener('controllerchange', () => {
        location.reload();
        resolve(true);
      });
    });
    waiting.postMessage({ takeOver: true });
    return await Promise.race([reloads, new Promise<boolean>((resolve) => setTimeout(resolve, patience, false))]);
  } catch {
    // Where nothing may be stored there are no versions either.
    return false;
  }
}

/** Keeps the app on the device, for starts without a network. `entry` is the script that this page began with. */
export async function installApp(entry: string): Promise<void> {
  if (!import.meta.env.PROD || !('serviceWorker' in navigator)) return;
  try {
    await navigator.serviceWorker.register(script, { updateViaCache: 'none' });
    if (navigator.serviceWorker.controller) return;
    const { active } = await navigator.serviceWorker.ready;
    active?.postMessage({ entry: new URL(entry).pathname });
  } catch {
    // The browser refuses; the app works as long as there is a network.
  }
}
