import { CoreScope } from '../../../app/core_scope.ts';
import { shelfOperationErrorText } from '../../../app/shelf_error_texts.ts';
import type { ShelfGroupInfo } from '../../../data/library/library_models.ts';
import { confirmWithDialog } from '../../../ui/layers/vuna_dialog.tsx';
import type { ShelfScreen } from '../shelf_screen.ts';
import { askOtherGroupName } from './group_name_dialog.tsx';

export async function renameGroup({ context, actions }: ShelfScreen, group: ShelfGroupInfo): Promise<void> {
  const name = await askOtherGroupName(context, group.name);
  if (!name || name === group.name) return;
  try {
    await CoreScope.of(context).library.renameGroup(group.id, name);
  } catch (error) {
    actions.toast(shelfOperationErrorText(context, error, 'Could not rename the group. Try again.'));
  }
}

export async function deleteGroup({ context, contents, actions }: ShelfScreen, group: ShelfGroupInfo): Promise<void> {
  const { tr } = context;
  const confirmed = await confirmWithDialog(context, {
    title: tr('删除分组？', 'Delete this group?'),
    text: tr('组内的书会回到书架，不会被移出。', 'The books in this group will go back to the bookshelf.'),
    confirmLabel: tr('删除', 'Delete'),
    danger: true,
    confirmKey: 'group-delete-confirm',
  });
  if (!confirmed) return;
  // The library takes the group away first and puts it back when that can't be stored; the page waits for the outcome.
  const release = contents.hold();
  try {
    await CoreScope.of(context).library.deleteGroup(group.id);
  } catch (error) {
    actions.toast(shelfOperationErrorText(context, error, 'Could not delete the group. Try again.'));
  }
  release();
}
