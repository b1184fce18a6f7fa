/*
 * Draws a search bar that takes no text itself: a tap opens the search page, and its catalogue
 * button opens the store.
 */
import { openSearch, openStore } from '../../app/routes.tsx';
import { VunaSearchBar } from '../../ui/forms/vuna_search_bar.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './catalog.module.css';

export interface CatalogSearchBarProps {
  readonly keywords: readonly string[];
  readonly showCatalog?: boolean;
}

export function CatalogSearchBar({ keywords, showCatalog = false }: CatalogSearchBarProps) {
  const context = useViewContext();
  // Stands in as the only hint while `keywords` is empty, so the bar has a text before any
  // keywords have come.
  const label = context.tr('搜索书名、作者', 'Search books or authors');
  return (
    <div className={styles.search}>
      <VunaSearchBar
        hints={keywords.length > 0 ? keywords : [label]}
        label={label}
        onTap={() => void openSearch(context)}
        showCatalog={showCatalog}
        onCatalog={() => void openStore(context)}
      />
    </div>
  );
}
