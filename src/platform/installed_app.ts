const script = '/service_worker.js';
const patience = 2000;

/**
 * Called first of all at start. Answers true when a newer version of the app has taken over and the page loads again:
 * nothing may show then.
 */
export async function switchToNewVersion(): Promise<boolean> {
  try {
    const workers = navigator.serviceWorker;
    if (!workers?.controller) return false;
    const waiting = (await workers.getRegistration())?.waiting;
    if (!waiting) return false;
    const changed = new Promise<boolean>((resolve) => {
      workers.addEventListener('controllerchange', () => resolve(true), { once: true });
    });
    if (!(await orFalse(takeOver(waiting))) || !(await orFalse(changed))) return false;
    location.reload();
    return true;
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

function takeOver(waiting: ServiceWorker): Promise<boolean> {
  const { port1, port2 } = new MessageChannel();
  const answer = new Promise<boolean>((resolve) => {
    port1.onmessage = ({ data }) => resolve(data === true);
  });
  waiting.postMessage({ takeOver: true }, [port2]);
  return answer;
}

function orFalse(answer: Promise<boolean>): Promise<boolean> {
  return Promise.race([answer, new Promise<boolean>((resolve) => setTimeout(resolve, patience, false))]);
}
