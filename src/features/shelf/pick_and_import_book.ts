import { CoreScope } from '../../app/core_scope.ts';
import { confirmAndImportBook } from '../../app/routes.tsx';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { ShelfBook } from '../../data/library/shelf_book.ts';
import { pickFile } from '../../platform/file_picker.ts';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../ui/view_context.ts';

/**
 * Lets the reader choose a file and gives the book to open, if it came to one. Call it from a tap.
 * `onPicked` is the moment to show that something is under way: older browsers never tell when nothing was chosen.
 */
export async function pickAndImportBook(context: ViewContext, onPicked: () => void): Promise<ShelfBook | undefined> {
  const isSameLibrary = CoreScope.of(context).library.stamp();
  try {
    const file = await pickFile();
    if (!file || !context.mounted || !isSameLibrary()) return undefined;
    onPicked();
    return await confirmAndImportBook(context, { bytes: file, fileName: file.name }, isSameLibrary);
  } catch (error) {
    debugLog(`The import did not begin: ${describeError(error)}`);
    if (context.mounted) showVunaToast(context, context.tr('导入失败，请重试', 'Import failed. Try again.'));
    return undefined;
  }
}
