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
          `将同时删除《${first.displayTitle}》的本地文件与阅读记录，不可恢复。`,
          `This permanently deletes the local file and reading record for “${first.displayTitle}”.`,
        )
      : tr(
          `将同时删除 ${imported.length} 本导入书的本地文件与阅读记录，不可恢复。内置书只离开书架。`,
          `This permanently deletes the files and reading records for ${imported.length} imported books. Catalog books are removed from the shelf.`,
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
