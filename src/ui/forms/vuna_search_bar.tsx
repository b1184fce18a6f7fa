import { type RefObject, useEffect, useRef, useState } from 'react';
import type { LanguageContext } from '../../common/app_language.ts';
import { Icon } from '../controls/icons.tsx';
import { prefersReducedMotion } from '../reduced_motion.ts';
import { useViewContext } from '../view_context.ts';
import styles from './vuna_search.module.css';

const hintInterval = 4000;

export function defaultSearchHint({ tr }: LanguageContext): string {
  return tr('搜索书名、作者', 'Search books and authors');
}

/** One of the hints after the other, as long as the field can be seen: tabs and pages stay under an open book. */
export function useRotatingHint(hints: readonly string[], field: RefObject<Element | null>): string | undefined {
  const [turn, setTurn] = useState(0);
  const rotates = hints.length > 1 && !prefersReducedMotion();
  useEffect(() => {
    if (!rotates) return;
    const timer = setInterval(() => {
      if (getComputedStyle(field.current!).visibility === 'visible') setTurn((last) => last + 1);
    }, hintInterval);
    return () => clearInterval(timer);
  }, [rotates, field]);
  return hints[turn % hints.length];
}

export interface VunaSearchBarProps {
  /** Shown in turn. */
  readonly hints?: readonly string[];
  /** What screen readers call it, where the hints are only examples. */
  readonly label?: string;
  readonly onTap: () => void;
  readonly showCatalog?: boolean;
  readonly onCatalog?: () => void;
  readonly testId?: string;
}

/** Looks like a search field and leads to the search page. */
export function VunaSearchBar({
  hints = [],
  label,
  onTap,
  showCatalog = false,
  onCatalog,
  testId = 'search-bar',
}: VunaSearchBarProps) {
  const context = useViewContext();
  const bar = useRef<HTMLDivElement>(null);
  const hint = useRotatingHint(hints, bar) ?? defaultSearchHint(context);
  return (
    <div ref={bar} className={styles.bar}>
      <button type="button" className={styles.open} aria-label={label} data-testid={testId} onClick={onTap}>
        <Icon name="search" size={20} />
        <span key={hint}>{hint}</span>
      </button>
      {showCatalog && (
        <button type="button" className={styles.store} data-testid="search-bar-store" onClick={onCatalog}>
          {context.tr('书城', 'Catalog')}
        </button>
      )}
    </div>
  );
}
