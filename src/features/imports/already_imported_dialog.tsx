/*
 * Asks what to do with a file whose book is already on the device. The promise gives "continue"
 * for the stored book, "copy" for a second import, and undefined for a cancel; a button answers by
 * closing the route with its value.
 */
import type { ShelfBook } from '../../data/library/shelf_book.ts';
import { FilledButton, SecondaryActionButton } from '../../ui/controls/buttons.tsx';
import { DialogFrame, showVunaDialog } from '../../ui/layers/vuna_dialog.tsx';
import type { ViewContext } from '../../ui/view_context.ts';

export function showAlreadyImportedDialog(
  context: ViewContext,
  { title }: ShelfBook,
): Promise<'continue' | 'copy' | undefined> {
  // Here route is the dialog's own, not the caller's. The title is that of the stored book, which
  // the reader may have edited when importing it.
  const build = ({ tr, route }: ViewContext) => (
    <DialogFrame
      title={tr('这本书已经导入', 'This book is already imported')}
      actions={
        <>
          <SecondaryActionButton label={tr('取消', 'Cancel')} onTap={() => route.close()} />
          <SecondaryActionButton
            label={tr('另存一份', 'Save another copy')}
            testId="import-copy"
            onTap={() => route.close('copy')}
          />
          <FilledButton
            label={tr('继续阅读', 'Continue reading')}
            testId="import-continue"
            onTap={() => route.close('continue')}
          />
        </>
      }
    >
      {tr(
        `《${title}》已在本机。继续阅读会保留原有进度和笔记。`,
        `“${title}” is on this device. Continue reading to keep your progress and notes.`,
      )}
    </DialogFrame>
  );
  return showVunaDialog(context, build, { key: 'already-imported-dialog' });
}
