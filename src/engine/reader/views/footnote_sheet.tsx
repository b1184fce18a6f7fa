import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';
import styles from './footnote_sheet.module.css';

/** Shows a footnote without leaving its page; resolves when it is closed. */
export function showFootnoteSheet(context: Pick<ViewContext, 'navigator' | 'tr'>, text: string): Promise<void> {
  const title = context.tr('脚注', 'Footnote');
  const build = () => <Footnote title={title} text={text} />;
  return showVunaPanelSheet(context, build, { key: 'footnote', label: title, handle: true });
}

function Footnote({ title, text }: { readonly title: string; readonly text: string }) {
  return (
    <div className={styles.note}>
      <h2>{title}</h2>
      <p dir="auto" data-testid="footnote-body">
        {text}
      </p>
    </div>
  );
}
