import { useCallback, useEffect, useState, useSyncExternalStore } from 'react';
import type { ChangeNotifier } from '../common/change_notifier.ts';

/** Draws the component again whenever the notifier tells of a change. An absent notifier never changes. */
export function useNotifier<T extends ChangeNotifier | undefined>(notifier: T): T {
  const subscribe = useCallback(
    (listener: () => void) => {
      notifier?.addListener(listener);
      return () => notifier?.removeListener(listener);
    },
    [notifier],
  );
  useSyncExternalStore(subscribe, () => notifier?.revision ?? 0);
  return notifier;
}

/** Makes the state of a screen once, follows it, and disposes it when the screen goes. */
export function useOwned<T extends ChangeNotifier>(create: () => T): T {
  const [owned] = useState(create);
  useEffect(() => () => owned.dispose(), [owned]);
  return useNotifier(owned);
}
