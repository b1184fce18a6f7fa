import { logFailure } from '../common/debug_log.ts';
import { userGuideId } from '../data/library/user_guide/bundled_user_guide.ts';
import { storageRefused, storageRisk } from '../platform/storage/device_storage.ts';
import { IconButton } from '../ui/controls/buttons.tsx';
import { Icon } from '../ui/controls/icons.tsx';
import { useNotifier, useSelected } from '../ui/use_notifier.ts';
import { useViewContext } from '../ui/view_context.ts';
import { CoreScope } from './core_scope.ts';
import styles from './storage_notice.module.css';

/** Has readers install the app where a tab may lose their books, until they put it away. */
export function InstallNotice() {
  const context = useViewContext();
  const { tr } = context;
  const { promptStore, library } = CoreScope.of(context);
  const prompts = useNotifier(promptStore);
  const risk = useNotifier(storageRisk).value;
  const refused = useNotifier(storageRefused).value;
  const hasBooks = useSelected(library, () => library.books.some(({ id }) => id !== userGuideId));
  if (!risk || refused || prompts.isNoticeDismissed('homeScreen')) return null;
  // On iPhones the installed app begins without the tab's books: there it can't wait until there are some.
  if (risk === 'fullDisk' && !hasBooks) return null;
  const close = () => void prompts.dismissNotice('homeScreen').catch(logFailure('A notice was not put away'));
  return (
    <div className={styles.notice} data-testid="install-notice">
      <Icon name="info" size={18} />
      <p role="status">
        {risk === 'weekAway'
          ? tr(
              '一周没有打开，浏览器就会删掉书和笔记。请先把 Vuna 添加到主屏幕，再从那里打开。',
              'After a week away, this browser deletes your books and notes. Add Vuna to the Home Screen first, and open it from there.',
            )
          : tr(
              '设备存储空间用完时，浏览器可能会删掉书和笔记。从浏览器菜单安装 Vuna，就能留住它们。',
              'If space runs out, this browser may delete your books and notes. Install Vuna from its menu to keep them.',
            )}
      </p>
      <IconButton
        icon="close"
        size={18}
        tooltip={tr('关闭提示', 'Close notice')}
        onTap={close}
        testId="install-notice-close"
      />
    </div>
  );
}
