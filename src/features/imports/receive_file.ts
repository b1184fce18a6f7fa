import { CoreScope } from '../../app/core_scope.ts';
import { openReader } from '../../app/routes.tsx';
import type { IncomingBookFile } from '../../data/import/external_book_intake.ts';
import type { BookImportPreview } from '../../data/import/inspect_book_import.ts';
import type { ViewContext } from '../../ui/view_context.ts';
import { showImportConfirmation } from './import_confirmation.tsx';
import { ReceivedBook } from './received_book.ts';
import { showReceivedBookDialog } from './received_book_dialog.tsx';

/** Saves a handed-over file before the reader's eyes. False when it was broken off before the reader had a say. */
export async function receiveFile(
  context: ViewContext,
  file: IncomingBookFile,
  isCurrent: () => boolean,
): Promise<boolean> {
  const ask = (preview: BookImportPreview) => showImportConfirmation(context, preview);
  const received = new ReceivedBook(CoreScope.of(context), file, isCurrent, ask);
  const book = await showReceivedBookDialog(context, received);
  if (received.busy || !isCurrent()) {
    // The next try must find what this one still stores.
    await received.attempt;
    return false;
  }
  // Not awaited: it ends with the reading, and no other book could come in until then.
  if (book) void openReader(context, book);
  return true;
}
