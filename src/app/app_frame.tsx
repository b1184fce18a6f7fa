import type { ReactNode } from 'react';
import { useOwned } from '../ui/use_notifier.ts';
import { NavigatorContext } from '../ui/view_context.ts';
import { HistoryNavigator } from './navigator.ts';
import { NavigatorView } from './navigator_view.tsx';

/** A stack of pages of its own; the children are its first page. */
export function AppFrame({ children }: { readonly children: ReactNode }) {
  const navigator = useOwned(() => new HistoryNavigator(window));
  return (
    <NavigatorContext value={navigator}>
      <NavigatorView navigator={navigator}>{children}</NavigatorView>
    </NavigatorContext>
  );
}
