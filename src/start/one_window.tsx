import { type ReactNode, useState } from 'react';
import { StartCard } from '../app/start_card.tsx';
import type { WindowLock } from '../platform/window_lock.ts';
import { VunaGradientButton } from '../ui/controls/buttons.tsx';
import { useNotifier } from '../ui/use_notifier.ts';
import { useViewContext } from '../ui/view_context.ts';

/** Shows the app in the one window that has its data, and in all others a way to take it over. */
export function OneWindow({ lock, children }: { readonly lock: WindowLock; readonly children: ReactNode }) {
  const { tr } = useViewContext();
  const [busy, setBusy] = useState(false);
  if (useNotifier(lock).held && !busy) return children;

  const take = async () => {
    setBusy(true);
    await lock.takeOver();
    // The other window has written since this one read.
    location.reload();
  };
  return (
    <StartCard
      testId="second-tab"
      title={tr('Vuna 已在另一个窗口打开', 'Vuna is open in another window')}
      actions={
        <VunaGradientButton label={tr('在此处使用', 'Use it here')} busy={busy} onTap={take} testId="second-tab-take" />
      }
    />
  );
}
