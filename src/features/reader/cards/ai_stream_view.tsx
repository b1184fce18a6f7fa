import { useEffect, useState } from 'react';
import { Icon } from '../../../ui/controls/icons.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './ai_stream_view.module.css';
import { cardToast } from './card_context.ts';
import { failureText, useFailureReport } from './refusals.tsx';
import type { StreamedText } from './streamed_text.ts';

const dotInterval = 400;

export function AiContextCaption() {
  const { tr } = useViewContext();
  return (
    <p className={styles.caption}>
      <Icon name="sparkle" size={12} />
      <span data-testid="ai-context-caption">{tr('AI 语境翻译', 'AI translation in context')}</span>
    </p>
  );
}

interface AiStreamViewProps {
  readonly stream: StreamedText;
  readonly lang: string;
  readonly textKey: string;
}

/** A translation while it arrives, or why it doesn't. Screen readers hear its end only. */
export function AiStreamView({ stream, lang, textKey }: AiStreamViewProps) {
  const context = useViewContext();
  const { tr } = context;
  const { state } = useNotifier(stream);
  useFailureReport(state, tr('翻译服务不可用', 'Translation is unavailable'), cardToast);

  return (
    <p className={styles.text} aria-live="polite" data-testid={textKey} data-state={state.kind}>
      {state.kind === 'streaming' && (
        <span aria-hidden="true">{state.text === '' ? <Waiting /> : <Pieces text={state.text} lang={lang} />}</span>
      )}
      {state.kind === 'done' && <span lang={lang}>{state.text}</span>}
      {state.kind === 'failed' && (
        <span className={styles.quiet}>
          {failureText(
            context,
            state,
            tr('翻译服务不可用，请稍后重试', 'Translation is unavailable. Try again later.'),
          )}
        </span>
      )}
    </p>
  );
}

/** A text that is still being written, with its cursor. */
export function Pieces({ text, lang }: { readonly text: string; readonly lang: string }) {
  return (
    <span lang={lang}>
      {text}
      <span className={styles.cursor}>▍</span>
    </span>
  );
}

function Waiting() {
  const { tr } = useViewContext();
  const [dots, setDots] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setDots((count) => (count + 1) % 4), dotInterval);
    return () => clearInterval(timer);
  }, []);
  return <span className={styles.quiet}>{tr('翻译中', 'Translating') + '.'.repeat(dots)}</span>;
}
