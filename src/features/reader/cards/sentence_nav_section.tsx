import type { SentenceNav } from '../../../engine/worker/book_jobs.ts';
import { Skeleton } from '../../../ui/pages/skeleton.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './analysis_sheet.module.css';
import { SentenceNavState } from './sentence_nav_state.ts';

export interface SentenceNavigation {
  sentenceNav(cfi: string): Promise<SentenceNav>;
  goToSentence(cfi: string): void;
}

interface SentenceNavSectionProps {
  readonly cfi: string;
  readonly lang: string;
  readonly navigation: SentenceNavigation;
}

/** The sentences that follow in the book; a tap on one goes there and closes the sheet. */
export function SentenceNavSection({ cfi, lang, navigation }: SentenceNavSectionProps) {
  const { tr, route } = useViewContext();
  const { nav, hidden } = useOwned(() => new SentenceNavState(() => navigation.sentenceNav(cfi)));
  const { index, total, items } = nav;
  if (hidden) return null;

  const goTo = (place: string) => {
    navigation.goToSentence(place);
    route.close();
  };

  return (
    <nav className={styles.next} data-testid="sentence-nav">
      <header>
        <h3>{tr('后续句子', 'Next sentences')}</h3>
        {index >= 0 && (
          <small data-testid="sentence-nav-position">{tr(`当前第 ${index + 1} 句`, `Sentence ${index + 1}`)}</small>
        )}
      </header>
      {index < 0 || (items.length === 0 && total < 0) ? (
        <div className={styles.placeholders} data-testid="sentence-nav-loading">
          {['92%', '78%', '85%'].map((width) => (
            <Skeleton key={width} width={width} height={13} />
          ))}
        </div>
      ) : items.length === 0 ? (
        <small data-testid="sentence-nav-end">{tr('已是全书末句', 'This is the last sentence.')}</small>
      ) : (
        items.map((item, i) => (
          <button key={item.index} type="button" data-testid={`sentence-nav-item-${i}`} onClick={() => goTo(item.cfi)}>
            <small>
              {item.index + 1}
              <wbr />/{total < 0 ? '…' : total}
            </small>
            <span lang={lang} dir="auto">
              {item.text}
            </span>
          </button>
        ))
      )}
    </nav>
  );
}
