import { debugLog, describeError } from '../../common/debug_log.ts';
import { FormatError } from '../../common/errors.ts';
import { bookImportErrorText } from '../../data/import/import_messages.ts';
import { inspectBookImportAsync, unwrapBookArchiveAsync } from '../../data/import/import_worker.ts';
import type { LibraryController } from '../../data/library/library_controller.ts';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../ui/view_context.ts';

/** Puts a chosen file into the library, or says what is wrong with it. */
export async function importBook(context: ViewContext, library: LibraryController, chosen: File): Promise<void> {
  try {
    const file = await unwrapBookArchiveAsync({ bytes: chosen, fileName: chosen.name });
    await library.importFile({ ...file, preview: await inspectBookImportAsync(file) });
  } catch (error) {
    debugLog(`The import failed: ${describeError(error)}`);
    const text =
      error instanceof FormatError
        ? bookImportErrorText(error.message, context.isEnglish)
        : context.tr('导入失败，请重试', 'Import failed. Try again.');
    if (context.mounted) showVunaToast(context, text);
  }
}
