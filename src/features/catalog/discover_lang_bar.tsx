/*
 * Shows a row of language chips with room for another element after them. It keeps no selection of
 * its own: a tap reports the code through `onSelect`, and the chip changes once the caller passes
 * a new `selected`.
 */
import type { ReactNode } from 'react';
import { catalogLanguageName } from '../../data/catalog/catalog_labels.ts';
import type { DiscoverLang } from '../../data/catalog/catalog_models.ts';
import { bringIntoSight } from '../../ui/lists/bring_into_sight.ts';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './catalog.module.css';

export interface DiscoverLangBarProps {
  readonly languages: readonly DiscoverLang[];
  /**
   * An empty text marks the "all" chip as pressed.
   */
  readonly selected: string;
  /**
   * With `showAll` it can also receive "all", which is not the code of a language.
   */
  readonly onSelect: (code: string) => void;
  /** Begins with a chip whose code is "all". */
  readonly showAll?: boolean;
  readonly trailing?: ReactNode;
}

export function DiscoverLangBar({ languages, selected, onSelect, showAll = false, trailing }: DiscoverLangBarProps) {
  const context = useViewContext();
  // `map` makes a new array, so the `unshift` below leaves the caller's list as it was.
  const chips = languages.map((language) => ({ code: language.code, label: catalogLanguageName(context, language) }));
  if (showAll) chips.unshift({ code: 'all', label: context.tr('全部', 'All') });
  // A single language offers no choice, so its chip is left out unless `showAll` is set. The ref
  // moves with the selection, and React then calls `bringIntoSight` with the newly chosen chip.
  return (
    <div className={styles.langBar}>
      <div className={styles.langChips}>
        {(showAll || chips.length > 1) &&
          chips.map(({ code, label }) => (
            <button
              key={code}
              ref={code === selected ? bringIntoSight : undefined}
              type="button"
              aria-pressed={code === (selected || 'all')}
              data-testid={`home-lang-${code}`}
              onClick={() => onSelect(code)}
            >
              {label}
            </button>
          ))}
      </div>
      {trailing}
    </div>
  );
}
