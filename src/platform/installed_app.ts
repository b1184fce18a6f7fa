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

/** Whether the reader pays for what the connection carries, as far as the browser tells. */
function isMetered(): boolean {
  const { connection } = navigator;
  return connection?.saveData === true || connection?.type === 'cellular';
}
