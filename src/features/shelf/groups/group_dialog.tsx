import { useState } from 'react';
import { shelfOperationErrorText } from '../../../app/shelf_error_texts.ts';
import { groupBy } from '../../../common/group_by.ts';
import type { LibraryController } from '../../../data/library/library_controller.ts';
import { VunaGradientButton } from '../../../ui/controls/buttons.tsx';
import { DialogFrame, showVunaDialog } from '../../../ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import styles from './group_dialogs.module.css';
import { askNewGroupName } from './group_name_dialog.tsx';

export interface GroupDialogResult {
  /** Absent: out of every group. */
  readonly groupId?: string;
}

export interface GroupDialogOptions {
  readonly allowUngroup?: boolean;
  readonly title?: string;
  readonly newGroupLabel?: string;
}

/** Asks into which of the library's groups books should go; the reader may make a new one for them. */
export function showGroupDialog(
  context: ViewContext,
  library: LibraryController,
  options: GroupDialogOptions = {},
): Promise<GroupDialogResult | undefined> {
  return showVunaDialog(context, () => <GroupDialog library={library} {...options} />, { key: 'group-dialog' });
}

function GroupDialog(props: GroupDialogOptions & { readonly library: LibraryController }) {
  const context = useViewContext();
  const { tr, route } = context;
  const { library, title = tr('书籍分组', 'Book groups'), newGroupLabel = tr('＋ 新建分组', '＋ New group') } = props;
  // As they were at the opening: rows must not move under the finger.
  const [groups] = useState(library.groups);
  const [books] = useState(() => groupBy(library.onShelfBooks, ({ groupId }) => groupId));
  const [busy, setBusy] = useState(false);
  const choose = (result: GroupDialogResult) => route.close(result);

  const newGroup = async () => {
    const name = await askNewGroupName(context);
    if (!name || !context.mounted) return;
    if (groups.some((group) => group.name === name))
      return showVunaToast(context, tr('组名已存在', 'A group already has this name'));
    setBusy(true);
    try {
      choose({ groupId: (await library.createGroup(name)).id });
    } catch (error) {
      const text = shelfOperationErrorText(context, error, 'Could not create the group. Try again.');
      if (context.mounted) showVunaToast(context, text);
    }
    setBusy(false);
  };

  return (
    <DialogFrame
      title={title}
      actions={<VunaGradientButton label={tr('取消', 'Cancel')} onTap={() => route.close()} />}
    >
      <div className={styles.rows}>
        {props.allowUngroup && (
          <button type="button" onClick={() => choose({})}>
            <span>{tr('移出分组', 'Remove from group')}</span>
          </button>
        )}
        {groups.map(({ id, name }) => (
          <button key={id} type="button" onClick={() => choose({ groupId: id })}>
            <span>{name}</span>
            <small>{books.get(id)?.length ?? 0}</small>
          </button>
        ))}
        <button type="button" className={styles.create} disabled={busy} data-testid="group-new" onClick={newGroup}>
          <span>{newGroupLabel}</span>
        </button>
      </div>
    </DialogFrame>
  );
}
