/*
 * Offers a download of the dictionary for the book's language, in a card whose two buttons call
 * straight into the dictionary object. The outer component decides whether there is an offer and
 * in which language. The inner one is mounted only while there is, so its coming and going also
 * sets and clears the height that toasts keep free.
 */
import { useLayoutEffect, useRef } from 'react';
import { bookLanguageName } from '../../../common/book_language.ts';
import { FilledButton, TextButton } from '../../../ui/controls/buttons.tsx';
import { useSelected } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import type { BookDictionary } from '../book_dictionary.ts';
import styles from './dict_pack_prompt_bar.module.css';

/** The bar, for as long as the book's dictionary has something to offer. */
export function DictPackOffer({ dictionary }: { readonly dictionary: BookDictionary }) {
  const { isEnglish } = useViewContext();
  // Folds two questions into one value: undefined stands for no offer, anything else is the
  // language to name.
  const language = useSelected(dictionary, () => (dictionary.offersPack ? dictionary.language : undefined));
  if (language === undefined) return null;
  return (
    <DictPackPromptBar
      languageName={bookLanguageName(language, { english: isEnglish })}
      onDownload={() => dictionary.download()}
      onLater={() => dictionary.dismissOffer()}
    />
  );
}

interface DictPackPromptBarProps {
  readonly languageName: string;
  readonly onDownload: () => void;
  readonly onLater: () => void;
}

function DictPackPromptBar({ languageName, onDownload, onLater }: DictPackPromptBarProps) {
  const { tr } = useViewContext();
  const card = useRef<HTMLElement>(null);
  // A toast stands above it, also one that came first.
  useLayoutEffect(() => {
    const { style } = document.documentElement;
    // The observer also reports once when it begins, so the first height needs no call of its own.
    // A card 100px high gives the safe bottom plus 128px.
    const observer = new ResizeObserver(() =>
      style.setProperty('--toast-clearance', `calc(var(--safe-bottom) + ${card.current!.offsetHeight + 28}px)`),
    );
    observer.observe(card.current!);
    return () => {
      observer.disconnect();
      // The root element outlives the card, and with the property left on it toasts would keep
      // clear of a card that is gone.
      style.removeProperty('--toast-clearance');
    };
  }, []);
  return (
    <aside ref={card} className={styles.card} data-testid="dict-pack-prompt">
      <h2>{tr(`${languageName}词典未安装`, `The ${languageName} dictionary isn't installed`)}</h2>
      <div className={styles.buttons}>
        <FilledButton label={tr('下载词典', 'Download dictionary')} onTap={onDownload} testId="dict-pack-download" />
        <TextButton muted label={tr('以后再说', 'Maybe later')} onTap={onLater} testId="dict-pack-later" />
      </div>
    </aside>
  );
}
