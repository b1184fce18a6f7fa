import { debugLog, describeError } from '../../common/debug_log.ts';

/** Repeats a write that must not be lost until it is done: at once, then every 5 s. */
export async function insist(write: () => Promise<void>, over: () => boolean): Promise<void> {
  for (let wait = 0; !over(); wait = 5000) {
    try {
      return await write();
    } catch (error) {
      debugLog(`A write of the session is not done yet: ${describeError(error)}`);
      await new Promise((resolve) => setTimeout(resolve, wait));
    }
  }
}
