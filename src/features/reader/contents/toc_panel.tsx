import { useState } from 'react';
import { Icon } from '../../../ui/controls/icons.tsx';
import { PanelDragHandle } from '../../../ui/layers/panel_drag.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { useFocusReturn } from '../panels/use_focus_return.ts';
import { ContentsList, type ContentsListProps } from './contents_list.tsx';
import { SearchTab, type SearchTabProps } from './search_tab.tsx';
import styles from './toc_panel.module.css';

export type TocPanelProps = ContentsListProps & Omit<SearchTabProps, 'onCancel'>;

/** The book's contents with its bookmarks, and in their place the search. */
export function TocPanel({ search, onSearchResult, ...list }: TocPanelProps) {
  const { tr } = useViewContext();
  const [isSearching, setSearching] = useState(false);
  useFocusReturn(isSearching);
  return (
    <div className={styles.panel} data-testid="toc-panel">
      <PanelDragHandle />
      {isSearching && (
        <SearchTab search={search} onSearchResult={onSearchResult} onCancel={() => setSearching(false)} />
      )}
      <div className={styles.contents} hidden={isSearching}>
        <div className={styles.tabs}>
          <button type="button" data-testid="toc-tab-search" onClick={() => setSearching(true)}>
            <Icon name="search" size={18} />
            {tr('搜本书', 'Search book')}
          </button>
          <h2 data-testid="toc-tab-toc">{tr('目录', 'Contents')}</h2>
        </div>
        <ContentsList {...list} />
      </div>
    </div>
  );
}

/** The search alone, for a sheet of its own. */
export function SearchPanel(props: SearchTabProps) {
  return (
    <div className={styles.panel} data-testid="toc-panel">
      <PanelDragHandle />
      <SearchTab {...props} />
    </div>
  );
}
