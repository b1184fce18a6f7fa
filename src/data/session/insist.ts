import { debugLog, describeError } from '../../common/debug_log.ts';

/** Repeats a write that must not be lost until it is stored: at once, then every 5 s. */
export async function insist(write: () => Promise<void>, over: () => boolean): Promise<void> {
  for (let wait = 0; !over(); wait = 5000) {
    try {
      return await write();
    } catch (error) {
      debugLog(`A record of the session is not stored yet: ${describeError(error)}`);
      await new Promise((resolve) => setTimeout(resolve, wait));
    }
  }
}
