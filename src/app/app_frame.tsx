import { type ReactNode, useEffect, useState } from 'react';
import { NavigatorContext } from '../common/view_context.ts';
import { HistoryNavigator } from './navigator.ts';
import { NavigatorView } from './navigator_view.tsx';

/** A stack of pages of its own; the children are its first page. */
export function AppFrame({ children }: { readonly children: ReactNode }) {
  const [navigator] = useState(() => new HistoryNavigator(window));
  useEffect(() => () => navigator.dispose(), [navigator]);
  return (
    <NavigatorContext value={navigator}>
      <NavigatorView navigator={navigator}>{children}</NavigatorView>
    </NavigatorContext>
  );
}
