declare global {
  interface Navigator {
    /** Missing in the standard library's types, and in some browsers. */
    readonly connection?: { readonly saveData?: boolean; readonly type?: string };
  }
}

/** Keeps the app on the device, for starts without a network. Called once the reader has something to do. */
export async function installApp(): Promise<void> {
  if (!import.meta.env.PROD || !('serviceWorker' in navigator)) return;
  try {
    const { controller } = navigator.serviceWorker;
    await navigator.serviceWorker.register('/service_worker.js', { updateViaCache: 'none' });
    // Whoever comes back is a reader, and gets also what only some books need.
    if (!isMetered()) controller?.postMessage({ storeExtras: true });
  } catch {
    // The browser refuses; the app works as long as there is a network.
  }
}

/** Ends once the app's files are on the device; never where the browser doesn't keep them. */
export function appOnDevice(): Promise<unknown> {
  return navigator.serviceWorker?.ready ?? new Promise(() => {});
}

/**
 * Gets the newest version of the app ready, and tells whether loading the page anew brings another than this one.
 * Rejects when that can't be told, or when a file of the new version didn't come.
 */
export async function fetchNextVersion(): Promise<boolean> {
  const registration = await navigator.serviceWorker?.getRegistration();
  await registration?.update();
  const worker = registration?.installing;
  if (worker) await new Promise((resolve) => worker.addEventListener('statechange', resolve, { once: true }));
  if (worker?.state === 'redundant') throw new Error('The new version could not be stored.');
  // Answered as a new start would be: by the device's copy where there is one.
  const page = await fetch('/', { cache: 'no-cache' });
  const running = document.querySelector('script[type=module][src]')!.getAttribute('src')!;
  return page.ok && !(await page.text()).includes(running);
}

/** Whether the reader pays for what the connection carries, as far as the browser tells. */
function isMetered(): boolean {
  const { connection } = navigator;
  return connection?.saveData === true || connection?.type === 'cellular';
}
