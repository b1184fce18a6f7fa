import { useEffect, useState } from 'react';
import { debugLog, describeError } from '../common/debug_log.ts';
import type { OnlineRuntime } from './online_runtime.ts';
import { StartFailed } from './start_failed.tsx';

/** Builds the online runtime, shows the app over it, and ends it when another window takes over. */
export function OnlineApp({ start }: { readonly start: () => Promise<OnlineRuntime> }) {
  const [runtime, setRuntime] = useState<OnlineRuntime>();
  const [failed, setFailed] = useState(false);

  useEffect(() => {
    let gone = false;
    const starting = start();
    starting.then(
      (started) => gone || setRuntime(started),
      (error) => {
        debugLog(`The app did not start: ${describeError(error)}`);
        setFailed(true);
      },
    );
    return () => {
      gone = true;
      starting.then((started) => started.dispose()).catch(() => {});
    };
  }, [start]);

  return failed ? <StartFailed /> : runtime?.view;
}
