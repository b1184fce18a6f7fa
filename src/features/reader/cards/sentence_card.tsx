import { IconButton } from '../../../ui/controls/buttons.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { AiContextCaption, AiStreamView } from './ai_stream_view.tsx';
import styles from './card.module.css';
import { SpeakButton, type SpeakButtonProps, VocabSaveButton } from './card_buttons.tsx';
import type { SentenceCardState } from './sentence_card_state.ts';

interface SentenceCardProps {
  readonly card: SentenceCardState;
  readonly speak: SpeakButtonProps['speak'];
  readonly onAnalyze: () => void;
}

export function SentenceCard({ card, speak, onAnalyze }: SentenceCardProps) {
  const { tr } = useViewContext();
  const { kind, translation, targetLang, saver } = useNotifier(card);
  const textKey = kind === 'paragraph' ? 'ai-polish-body' : 'sentence-translation';
  return (
    <div className={styles.sentence} data-testid={`${kind}-card`}>
      <AiContextCaption />
      <AiStreamView key={targetLang} stream={translation} lang={targetLang} textKey={textKey} />
      <div className={styles.actions}>
        <VocabSaveButton saver={saver} />
        <SpeakButton tooltip={tr('朗读', 'Read aloud')} testId={`${kind}-tts`} speak={speak} />
        <IconButton
          icon="grid"
          size={22}
          tooltip={tr('分析', 'Analyze')}
          testId={`${kind}-analyze`}
          onTap={onAnalyze}
        />
      </div>
    </div>
  );
}
