import { useEffect } from 'react';
import { confirmImportedRemove, showGroupDialog } from '../../../app/routes.tsx';
import { logFailure } from '../../../common/debug_log.ts';
import { Icon, type IconName } from '../../../ui/controls/icons.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { needsDownload } from '../shelf_downloads.ts';
import type { ShelfScreen } from '../shelf_screen.ts';
import styles from './shelf_bars.module.css';

export function ShelfActionBar({ screen: { contents, actions } }: { readonly screen: ShelfScreen }) {
  const { tr } = useViewContext();
  useNotifier(contents.selection);
  const busy = useNotifier(actions.busy).value;
  // No other action can begin while a dialog's code is on its way.
  useEffect(() => {
    for (const dialog of [showGroupDialog, confirmImportedRemove])
      dialog.load().catch(logFailure("The shelf's dialogs did not load"));
  }, []);
  const { selectedBooks: books, isCatalog } = contents;
  const pinLabel = actions.allPinned ? tr('取消置顶', 'Unpin') : tr('置顶', 'Pin');
  const finishLabel = actions.allFinished ? tr('取消读完', 'Mark as unfinished') : tr('标记读完', 'Mark as finished');

  const cell = (id: string, icon: IconName, label: string, onTap: () => unknown, enabled = books.length > 0) => (
    <button
      type="button"
      className={id === 'remove' ? styles.danger : undefined}
      disabled={!enabled || busy}
      data-testid={`shelf-action-${id}`}
      onClick={onTap}
    >
      <Icon name={icon} size={26} strokeWidth={1.5} />
      <span>{label}</span>
    </button>
  );

  return (
    <div className={styles.actionBar} role="group" aria-label={tr('所选书籍', 'Selected books')} aria-busy={busy}>
      {cell('pin', 'pin', pinLabel, actions.pin)}
      {cell('group', 'folder', tr('分组到…', 'Move to group…'), actions.groupTo)}
      {isCatalog &&
        cell('download', 'download', tr('下载到本地', 'Download'), actions.download, books.some(needsDownload))}
      {cell('finished', 'check-circle', finishLabel, actions.finish)}
      {isCatalog && cell('detail', 'info', tr('书籍详情', 'Book details'), actions.showDetail, books.length === 1)}
      {isCatalog && cell('share', 'share', tr('分享本书', 'Share book'), actions.share, books.length === 1)}
      {cell('remove', 'trash', tr('移出书架', 'Remove from bookshelf'), actions.remove)}
    </div>
  );
}
