import { apiErrorMessage } from '../../../app/api_error_message.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { ApiException } from '../../../data/api/api_exception.ts';
import type { VocabEntry } from '../../../data/vocab/vocab_entry.ts';
import { GrayActionButton, VunaGradientButton } from '../../../ui/controls/buttons.tsx';
import { DialogFrame, showVunaDialog } from '../../../ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';
import styles from './vocab_page.module.css';
import type { VocabPageState } from './vocab_page_state.ts';

/** A saved paragraph would push the question's buttons off the screen. */
const longestQuote = 80;

export async function confirmWordDeletion(context: ViewContext, entry: VocabEntry): Promise<boolean> {
  const word = quoteOf(entry);
  const build = ({ tr, route }: ViewContext) => (
    <DialogFrame title={tr(`删除「${word}」？`, `Delete “${word}”?`)}>
      {tr('删除后该词条将从查词记录中移除。', 'This entry will be removed from lookup history.')}
      <div className={styles.answers}>
        <VunaGradientButton
          label={tr('删除', 'Delete')}
          height={44}
          onTap={() => route.close(true)}
          testId="vocab-delete-confirm"
        />
        <GrayActionButton label={tr('取消', 'Cancel')} onTap={() => route.close(false)} />
      </div>
    </DialogFrame>
  );
  return (await showVunaDialog<boolean>(context, build, { key: 'vocab-delete-dialog', maxWidth: 328 })) ?? false;
}

/** Deletes it and says how that went. */
export async function deleteWord(context: ViewContext, state: VocabPageState, entry: VocabEntry): Promise<void> {
  const word = quoteOf(entry);
  const text = await state.delete(entry).then(
    () => context.tr(`已删除「${word}」`, `Deleted “${word}”`),
    (error: unknown) => failureText(context, error, state.onDevice),
  );
  if (context.mounted) showVunaToast(context, text);
}

function failureText(context: ViewContext, error: unknown, onDevice: boolean): string {
  debugLog(`A word was not deleted: ${describeError(error)}`);
  if (error instanceof ApiException) return apiErrorMessage(context, error, 'Could not delete. Try again.');
  return onDevice
    ? context.tr('删除失败，请重试', 'Could not delete. Try again.')
    : context.tr('网络不可用，删除失败', 'Could not delete without a connection');
}

function quoteOf({ surface }: VocabEntry): string {
  const characters = [...surface];
  return characters.length > longestQuote ? `${characters.slice(0, longestQuote).join('')}…` : surface;
}
