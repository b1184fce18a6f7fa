import { useEffect, useState } from 'react';
import { IconButton, Spinner } from '../../../ui/controls/buttons.tsx';
import { showVunaToast, VunaToast } from '../../../ui/layers/vuna_toast.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './card.module.css';
import { cardToast } from './card_context.ts';
import { type ExcerptSaver, longestExcerpt } from './excerpt_saver.ts';
import type { SpeechOutcome } from './read_aloud.ts';

const iconSize = 22;

export function VocabSaveButton({ saver }: { readonly saver: ExcerptSaver }) {
  const context = useViewContext();
  const { tr } = context;
  const { state } = useNotifier(saver);
  const [lengthNotice] = useState(() => new VunaToast());
  useEffect(() => () => lengthNotice.dismiss(), [lengthNotice]);

  const save = async () => {
    const outcome = await saver.save();
    if (outcome === 'tooLong') {
      const text = tr(
        `摘录超过 ${longestExcerpt} 字符，暂无法收藏`,
        `Excerpts can be up to ${longestExcerpt} characters.`,
      );
      lengthNotice.show(context, text, cardToast);
    } else if (outcome) {
      const texts = {
        saved: tr('已收藏摘录', 'Excerpt saved'),
        queued: tr('已收藏，联网后自动同步', "Saved. It will sync when you're online."),
        failed: tr('收藏失败，请稍后重试', "Couldn't save. Try again later."),
      };
      showVunaToast(context, texts[outcome], cardToast);
    }
  };

  const looks = {
    idle: {
      icon: 'bookmark-add',
      tooltip: tr('收藏到生词本', 'Save to vocabulary'),
      testId: 'vocab-save',
      onTap: save,
    },
    saving: { icon: <Spinner size={18} />, tooltip: '', label: tr('保存中…', 'Saving…') },
    saved: { icon: 'bookmark-added-closed', tooltip: tr('已收藏', 'Saved'), testId: 'vocab-saved' },
    queued: { icon: 'bookmark-added', tooltip: tr('已收藏（待同步）', 'Saved · Sync pending'), testId: 'vocab-queued' },
  } as const;
  return (
    <span className={styles.save} data-state={state}>
      <IconButton keepsFocus size={iconSize} {...looks[state]} />
    </span>
  );
}

export interface SpeakButtonProps {
  readonly tooltip: string;
  readonly testId: string;
  readonly speak: () => Promise<SpeechOutcome>;
}

export function SpeakButton({ tooltip, testId, speak }: SpeakButtonProps) {
  const context = useViewContext();
  const [speaking, setSpeaking] = useState(false);

  const onTap = async () => {
    setSpeaking(true);
    const outcome = await speak();
    setSpeaking(false);
    if (outcome !== 'refused') return;
    showVunaToast(context, context.tr('语音引擎不可用，无法朗读', 'Text to speech is unavailable'), cardToast);
  };

  return (
    <IconButton
      keepsFocus
      icon={speaking ? 'speaker-off' : 'speaker'}
      size={iconSize}
      tooltip={tooltip}
      testId={testId}
      onTap={speaking ? undefined : onTap}
    />
  );
}
