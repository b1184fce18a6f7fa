import type { LibraryBook } from '../../data/library/library_book.ts';
import { confirmWithDialog } from '../../ui/layers/vuna_dialog.tsx';
import type { ViewContext } from '../../ui/view_context.ts';

/** Imported books leave with their files, so the reader is asked first; true at once when there are none. */
export async function confirmImportedRemove(context: ViewContext, imported: readonly LibraryBook[]): Promise<boolean> {
  const { tr } = context;
  const [first] = imported;
  if (!first) return true;
  const text =
    imported.length === 1
      ? tr(
          `《${first.displayTitle}》将被永久删除，摘录和书签随之消失；笔记和阅读时长会保留。`,
          `“${first.displayTitle}” is deleted for good, and its excerpts and bookmarks disappear with it; your notes and reading time stay.`,
        )
      : tr(
          `${imported.length} 本导入书将被永久删除，摘录和书签随之消失；笔记和阅读时长会保留。内置书只离开书架。`,
          `${imported.length} imported books are deleted for good, and their excerpts and bookmarks disappear with them; your notes and reading time stay. Catalog books are removed from the shelf.`,
        );
  return confirmWithDialog(context, {
    title: tr('删除导入书？', 'Delete imported books?'),
    text,
    confirmLabel: tr('删除', 'Delete'),
    danger: true,
    key: 'shelf-delete-dialog',
    cancelKey: 'shelf-delete-cancel',
    confirmKey: 'shelf-delete-confirm',
  });
}
