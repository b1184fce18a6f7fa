/*
 * Leads a picked file through examination, the question about a duplicate, the confirmation of its
 * details and storage. The steps run under whileCurrent, here or inside examineFile, so an import
 * that has been overtaken throws and ends in the same catch as a failure.
 */
import { CoreScope } from '../../app/core_scope.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { FormatError } from '../../common/errors.ts';
import type { BookFile } from '../../data/import/book_file.ts';
import { bookImportErrorText } from '../../data/import/import_messages.ts';
import type { ShelfBook } from '../../data/library/shelf_book.ts';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../ui/view_context.ts';
import { showAlreadyImportedDialog } from './already_imported_dialog.tsx';
import { examineFile, whileCurrent } from './examine_file.ts';
import { showImportConfirmation } from './import_confirmation.tsx';
import { storeImportedBook } from './import_digests.ts';
import { bookImportSessionBusy } from './import_session.ts';

/**
 * Takes a picked file into the library, asking the reader on the way. Gives the book to open; none when the reader
 * backed out or has gone elsewhere since, the account changed, or it failed, which a toast says.
 */
export async function confirmAndImportBook(
  context: ViewContext,
  picked: BookFile,
  isSameLibrary: () => boolean,
): Promise<ShelfBook | undefined> {
  // No await lies between this test and setting the flag, so two calls can't both pass. It stands
  // outside the try, or the finally would clear the flag of the import that is running.
  if (bookImportSessionBusy.value) {
    _importError(context, new FormatError('已有导入正在处理中，请稍后重试'));
    return undefined;
  }
  const services = CoreScope.of(context);
  const isCurrent = () => context.mounted && isSameLibrary();
  bookImportSessionBusy.value = true;
  try {
    const { file, preview, existing } = await examineFile(services, picked, isCurrent);
    if (existing) {
      const answer = await whileCurrent(isCurrent, showAlreadyImportedDialog(context, existing));
      // "continue" gives the existing book and a cancel gives undefined; "copy" goes on to the
      // confirmation.
      if (answer !== 'copy') return answer && existing;
    }
    const details = await whileCurrent(isCurrent, showImportConfirmation(context, preview));
    if (!details) return undefined;
    // Read after the dialogs and before storing: only a move made while the book is being written
    // keeps it from opening.
    const { place } = context.navigator;
    const book = await whileCurrent(isCurrent, storeImportedBook(services, { ...file, ...details, preview }));
    return context.navigator.place === place ? book : undefined;
  } catch (error) {
    debugLog(`The import ended: ${describeError(error)}`);
    // An overtaken import leaves just a log entry.
    if (isCurrent()) _importError(context, error);
    return undefined;
  } finally {
    bookImportSessionBusy.value = false;
  }
}

function _importError(context: ViewContext, error: unknown): void {
  const text =
    error instanceof FormatError
      ? bookImportErrorText(error.message, context.isEnglish)
      : context.tr('导入失败，请重试', 'Import failed. Try again.');
  showVunaToast(context, text);
}
