import { logFailure } from '../common/debug_log.ts';
import { storageExpires, storageRefused } from '../platform/storage/device_storage.ts';
import { IconButton } from '../ui/controls/buttons.tsx';
import { Icon } from '../ui/controls/icons.tsx';
import { useNotifier } from '../ui/use_notifier.ts';
import { useViewContext } from '../ui/view_context.ts';
import { CoreScope } from './core_scope.ts';
import styles from './storage_notice.module.css';

/** Sends readers to the Home Screen where a tab loses their books, until they put it away. */
export function HomeScreenNotice() {
  const context = useViewContext();
  const { tr } = context;
  const prompts = useNotifier(CoreScope.of(context).promptStore);
  const expires = useNotifier(storageExpires).value;
  const refused = useNotifier(storageRefused).value;
  if (!expires || refused || prompts.isNoticeDismissed('homeScreen')) return null;
  const close = () => void prompts.dismissNotice('homeScreen').catch(logFailure('A notice was not put away'));
  return (
    <div className={styles.notice} data-testid="home-screen-notice">
      <Icon name="info" size={18} />
      <p role="status">
        {tr(
          '一周没有打开，浏览器就会删掉书和笔记。请先把 Vuna 添加到主屏幕，再从那里打开。',
          'After a week away, this browser deletes your books and notes. Add Vuna to the Home Screen first, and open it from there.',
        )}
      </p>
      <IconButton
        icon="close"
        size={18}
        tooltip={tr('关闭提示', 'Close notice')}
        onTap={close}
        testId="home-screen-notice-close"
      />
    </div>
  );
}
