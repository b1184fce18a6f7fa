import { moveFocusByArrows } from '../../../ui/controls/arrow_keys.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { pushLayer } from '../../../ui/layers/layer_opener.tsx';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import styles from './group_menu.module.css';

/** Drops from the end of the page's bar. */
export function showGroupMenu(context: ViewContext): Promise<'rename' | 'delete' | undefined> {
  return pushLayer(context, 'group-menu', 100, <GroupMenu />);
}

function GroupMenu() {
  const { tr, route } = useViewContext();
  return (
    <>
      <div className={styles.barrier} onClick={() => route.close()} />
      <div className={styles.menu} role="menu" data-testid="group-menu" onKeyDown={moveFocusByArrows}>
        <button type="button" role="menuitem" autoFocus onClick={() => route.close('rename')}>
          <Icon name="pen" size={20} />
          {tr('重命名', 'Rename')}
        </button>
        <button type="button" role="menuitem" className={styles.danger} onClick={() => route.close('delete')}>
          <Icon name="trash" size={20} />
          {tr('删除分组', 'Delete group')}
        </button>
      </div>
    </>
  );
}
