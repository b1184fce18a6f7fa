import { storageRefused } from '../platform/storage/device_storage.ts';
import { Icon } from '../ui/controls/icons.tsx';
import { useNotifier } from '../ui/use_notifier.ts';
import { useViewContext } from '../ui/view_context.ts';
import styles from './storage_notice.module.css';

/** Nothing, unless the browser refuses to store what the reader makes. */
export function StorageNotice() {
  const { tr } = useViewContext();
  if (!useNotifier(storageRefused).value) return null;
  return (
    <p className={styles.notice} role="status" data-testid="storage-notice">
      <Icon name="info" size={18} />
      {tr(
        '浏览器不允许保存数据，关闭后设置和阅读记录会丢失。',
        "This browser doesn't let Vuna save. Settings and reading records are lost when you close it.",
      )}
    </p>
  );
}
