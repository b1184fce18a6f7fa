import { useEffect, useLayoutEffect, useState } from 'react';
import { useNotifier, useSelected } from '../../ui/use_notifier.ts';
import { useCovered, useViewContext } from '../../ui/view_context.ts';
import { ShelfScreen } from './shelf_screen.ts';

/** Makes the state of a page of books, and draws the page again when its contents or its mode change. */
export function useShelfScreen(groupId?: string): ShelfScreen {
  const context = useViewContext();
  const [screen] = useState(() => new ShelfScreen(context, groupId));
  useEffect(() => () => screen.dispose(), [screen]);
  const contents = useNotifier(screen.contents);
  const { selection } = contents;
  useSelected(selection, () => selection.active);
  const covered = useCovered();

  useLayoutEffect(() => (covered ? contents.hold() : undefined), [covered, contents]);
  return screen;
}
