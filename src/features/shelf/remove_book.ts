import type { LibraryBook } from '../../data/library/library_book.ts';
import type { LibraryController } from '../../data/library/library_controller.ts';
import { confirmWithDialog } from '../../ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../ui/view_context.ts';

/** Deletes an imported book and its files, if the reader means it. */
export async function removeBook(context: ViewContext, library: LibraryController, book: LibraryBook): Promise<void> {
  const { tr } = context;
  const confirmed = await confirmWithDialog(context, {
    title: tr('删除导入书？', 'Delete imported books?'),
    text: tr(
      `将同时删除《${book.displayTitle}》的本地文件与阅读记录，不可恢复。`,
      `This permanently deletes the local file and reading record for “${book.displayTitle}”.`,
    ),
    confirmLabel: tr('删除', 'Delete'),
    danger: true,
    key: 'shelf-delete-dialog',
    cancelKey: 'shelf-delete-cancel',
    confirmKey: 'shelf-delete-confirm',
  });
  if (!confirmed) return;
  try {
    await library.removeFromShelf(book.id);
  } catch {
    if (context.mounted) showVunaToast(context, tr('删除失败，请重试', 'Could not remove the book. Try again.'));
  }
}
