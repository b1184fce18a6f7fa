import { useEffect } from 'react';
import { IconButton } from '../../../ui/controls/buttons.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { ShelfActionBar } from '../bars/shelf_action_bar.tsx';
import { ShelfSelectHeader } from '../bars/shelf_select_header.tsx';
import { ShelfGrid } from '../shelf_grid.tsx';
import { useShelfScreen } from '../use_shelf_screen.ts';
import { deleteGroup, renameGroup } from './group_edits.ts';
import { showGroupMenu } from './group_menu.tsx';

/** The books of one group. It closes when its group is gone. */
export function ShelfGroupPage({ groupId }: { readonly groupId: string }) {
  const context = useViewContext();
  const { tr, route } = context;
  const screen = useShelfScreen(groupId);
  const { group, selection, refresh } = screen.contents;
  useEffect(() => {
    if (!group) route.close();
  }, [group, route]);
  if (!group) return <PageScaffold title={tr('分组', 'Group')}>{null}</PageScaffold>;

  const openMenu = async () => {
    const choice = await showGroupMenu(context);
    if (choice) await (choice === 'rename' ? renameGroup : deleteGroup)(screen, group);
  };
  return (
    <PageScaffold
      title={group.name}
      actions={<IconButton icon="more-vertical" tooltip={tr('更多', 'More')} testId="group-more" onTap={openMenu} />}
      bottomBar={selection.active && <ShelfActionBar screen={screen} />}
      onRefresh={refresh}
      wide
      testId="shelf-group"
    >
      {selection.active && <ShelfSelectHeader contents={screen.contents} />}
      <ShelfGrid screen={screen} />
    </PageScaffold>
  );
}
