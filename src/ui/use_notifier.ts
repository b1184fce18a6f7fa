import { useCallback, useEffect, useState, useSyncExternalStore } from 'react';
import type { ChangeNotifier } from '../common/change_notifier.ts';

/** Draws the component again whenever the notifier tells of a change. An absent notifier never changes. */
export function useNotifier<T extends ChangeNotifier | undefined>(notifier: T): T {
  useSelected(notifier, () => notifier?.revision ?? 0);
  return notifier;
}

/** Draws the component again only when this one value has changed; `select` must not make a new object each time. */
export function useSelected<V>(notifier: ChangeNotifier | undefined, select: () => V): V {
  const subscribe = useCallback(
    (listener: () => void) => {
      notifier?.addListener(listener);
      return () => notifier?.removeListener(listener);
    },
    [notifier],
  );
  return useSyncExternalStore(subscribe, select);
}

/** Makes the state of a screen once, follows it, and disposes it when the screen goes. */
export function useOwned<T extends ChangeNotifier>(create: () => T): T {
  const [owned] = useState(create);
  useEffect(() => () => owned.dispose(), [owned]);
  return useNotifier(owned);
}
