import { useEffect, useState } from 'react';
import { debugLog, describeError } from '../common/debug_log.ts';
import { useViewContext } from '../common/view_context.ts';
import { VunaGradientButton } from '../common/widgets/buttons.tsx';
import type { OnlineRuntime } from './online_runtime.ts';
import { StartCard } from './start_card.tsx';
import { VunaApp } from './vuna_app.tsx';

/** Builds the online runtime, shows the app over it, and ends it when another window takes over. */
export function OnlineApp({ start }: { readonly start: () => Promise<OnlineRuntime> }) {
  const { tr } = useViewContext();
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

  if (runtime) return <VunaApp scope={runtime.scope} />;
  if (!failed) return null;
  return (
    <StartCard
      testId="start-failed"
      title={tr('无法启动 Vuna', 'Vuna could not start')}
      actions={<VunaGradientButton label={tr('重试', 'Retry')} onTap={() => location.reload()} testId="start-retry" />}
    />
  );
}
