/*
 * Draws the card the host holds, placed in the reading area above a barrier that takes the taps
 * beside it. Notifications from the host, the bars and the safe area each bring a new render, so
 * the placement is computed afresh from current values. The card's state lives in the host, and
 * the barrier, the back handler and the frame all close it through `host.close`.
 */
import { useRef } from 'react';
import { preventFlingBesideTaps } from '../../../engine/reader/views/fingers/prevent_fling.ts';
import { safeAreaInsets } from '../../../platform/safe_area.ts';
import { useNotifier, useSelected } from '../../../ui/use_notifier.ts';
import { useBackHandler, useViewContext } from '../../../ui/view_context.ts';
import type { ReaderBars } from '../bars/reader_bars.ts';
import { showAnalysisSheet } from './analysis_sheet.tsx';
import styles from './anchor_card_frame.module.css';
import { AnchorCardFrame } from './anchor_card_frame.tsx';
import type { CardHost } from './card_host.ts';
import { AnchorPlacement } from './card_placement.ts';
import { SentenceCard } from './sentence_card.tsx';
import { WordCard, WordCardFonts } from './word_card.tsx';

interface CardLayerProps {
  readonly host: CardHost;
  readonly bars: ReaderBars;
}

/** The open card over its barrier. Belongs beside the reading view, which would take every finger inside it. */
export function CardLayer({ host, bars }: CardLayerProps) {
  const context = useViewContext();
  const { card } = useNotifier(host);
  const { layout, showsSidebar } = useNotifier(bars);
  // While the sidebar shows, the right inset counts as 0; `readingSize` gets the same flag below,
  // so area and insets describe one layout.
  const insets = { ...useNotifier(safeAreaInsets).value, ...(showsSidebar && { right: 0 }) };
  const hasDictionary = useSelected(host.dictionary, () => host.dictionary.service !== undefined);
  // This return must stay below the hooks, since React needs the same ones in the same order on
  // every render.
  if (!card) return hasDictionary && <WordCardFonts />;

  // An undefined `anchor` is valid: `compute` then uses the upper middle. The key remounts the
  // card component when the text or its place changes.
  const { key, state, anchor } = card;
  const { hit, sourceLang } = state.context;
  const speak = () => host.speech.speak(hit.text, sourceLang);
  const analyze = () => void showAnalysisSheet(context, state.context, host);
  return (
    <>
      <Barrier onClose={host.close} />
      <AnchorCardFrame
        placement={AnchorPlacement.compute(anchor, layout.readingSize(showsSidebar), insets)}
        label={state.kind === 'word' ? hit.text : context.tr('翻译', 'Translation')}
        onClose={host.close}
      >
        {state.kind === 'word' ? (
          <WordCard key={key} card={state} dictionary={host.dictionary} speak={speak} />
        ) : (
          <SentenceCard key={key} card={state} speak={speak} onAnalyze={analyze} />
        )}
      </AnchorCardFrame>
    </>
  );
}

function Barrier({ onClose }: { readonly onClose: () => void }) {
  // The click of the tap that opened the card may come after the card.
  const wasPressed = useRef(false);
  // The barrier is mounted only with a card, so this handler is there only while there is
  // something to close.
  useBackHandler(() => {
    onClose();
    return true;
  });
  return (
    <div
      ref={preventFlingBesideTaps}
      className={styles.barrier}
      data-testid="anchor-card-barrier"
      onPointerDown={() => (wasPressed.current = true)}
      onClick={() => wasPressed.current && onClose()}
    />
  );
}
