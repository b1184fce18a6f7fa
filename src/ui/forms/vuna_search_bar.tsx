import { useEffect, useState } from 'react';
import type { LanguageContext } from '../../common/app_language.ts';
import { Icon } from '../controls/icons.tsx';
import { prefersReducedMotion } from '../reduced_motion.ts';
import { useViewContext } from '../view_context.ts';
import styles from './vuna_search.module.css';

const hintInterval = 4000;

export function defaultSearchHint({ tr }: LanguageContext): string {
  return tr('搜索书名、作者', 'Search books and authors');
}

/** One of the hints after the other. */
export function useRotatingHint(hints: readonly string[]): string | undefined {
  const [turn, setTurn] = useState(0);
  const rotates = hints.length > 1 && !prefersReducedMotion();
  useEffect(() => {
    if (!rotates) return;
    const timer = setInterval(() => setTurn((last) => last + 1), hintInterval);
    return () => clearInterval(timer);
  }, [rotates]);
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
  const hint = useRotatingHint(hints) ?? defaultSearchHint(context);
  return (
    <div className={styles.bar}>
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
