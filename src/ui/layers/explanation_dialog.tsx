/*
 * Shows a titled text with a single button; closing it passes no result, so the caller's promise
 * resolves just as it does when the dialog is dismissed.
 */
import { SecondaryActionButton } from '../controls/buttons.tsx';
import type { ViewContext } from '../view_context.ts';
import { DialogFrame, showVunaDialog } from './vuna_dialog.tsx';

/** What a help button has to say. */
export function showExplanation(context: ViewContext, title: string, paragraphs: readonly string[]): Promise<void> {
  return showVunaDialog(context, ({ tr, route }) => (
    <DialogFrame
      title={title}
      actions={<SecondaryActionButton label={tr('知道了', 'Got it')} onTap={() => route.close()} />}
    >
      <p style={{ color: 'var(--primary-text)', fontSize: 14, lineHeight: 1.5 }}>{paragraphs.join('\n\n')}</p>
    </DialogFrame>
  ));
}
