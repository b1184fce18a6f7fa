import { useEffect, useState } from 'react';
import type { ReaderEngine } from '../reader_engine.ts';
import styles from './reader_view.module.css';
import { type VisibleParagraph, visiblePageText } from './visible_page_text.ts';

/** Turns in quick succession are told only once. */
const rest = 150;

/** The page as screen readers know it: a canvas tells them nothing. */
export function PageText({ engine }: { readonly engine: ReaderEngine }) {
  const [paragraphs, setParagraphs] = useState<readonly VisibleParagraph[]>([]);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const readSoon = () => {
      clearTimeout(timer);
      timer = setTimeout(() => setParagraphs(visiblePageText(engine)), rest);
    };
    readSoon();
    const stop = engine.relocates.listen(readSoon);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [engine]);

  const { language, rtl } = engine.book ?? {};
  return (
    <div className={styles.text} lang={language} dir={rtl ? 'rtl' : 'ltr'} aria-live="polite" data-testid="reader-text">
      {paragraphs.map(({ text, middle }, i) => (
        // A double tap comes from a screen reader as a bare click.
        <p key={i} onClick={() => void engine.performHit(middle, 'paragraph')}>
          {text}
        </p>
      ))}
    </div>
  );
}
