/*
 * Calls `start` in an effect and shows the loading state until the runtime arrives, then its view,
 * or the failure page if the start rejects.
 */
import { useEffect, useState } from 'react';
import { StartFailed } from '../app/start_failed.tsx';
import { debugLog, describeError } from '../common/debug_log.ts';
import { LoadingState } from '../ui/pages/loading_state.tsx';
import type { OnlineRuntime } from './online_runtime.ts';
import { prepareReading } from './prepare_reading.ts';

/** Builds the online runtime, shows the app over it, and ends it when another window takes over. */
export function OnlineApp({ start }: { readonly start: () => Promise<OnlineRuntime> }) {
  const [runtime, setRuntime] = useState<OnlineRuntime>();
  const [failed, setFailed] = useState(false);

  useEffect(() => {
    let gone = false;
    const starting = start();
    starting.then(
      (started) => {
        if (gone) return;
        setRuntime(started);
        prepareReading();
      },
      (error) => {
        debugLog(`The app did not start: ${describeError(error)}`);
        setFailed(true);
      },
    );
    return () => {
      gone = true;
      // Hangs on the promise, not on the state, so a runtime that arrives after unmounting is
      // disposed too. A failed start has nothing to dispose and is logged above.
      starting.then((started) => started.dispose()).catch(() => {});
    };
  }, [start]);

  if (failed) return <StartFailed />;
  return runtime?.view ?? <LoadingState />;
}
