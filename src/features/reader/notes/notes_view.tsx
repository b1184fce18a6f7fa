import type { ReactNode } from 'react';
import type { ReaderThemeColor } from '../../../engine/settings/reader_options.ts';
import { CapsuleSelector } from '../../../ui/controls/capsule_selector.tsx';
import { VunaSearchField } from '../../../ui/forms/vuna_search_field.tsx';
import { SteppedList } from '../../../ui/lists/stepped_list.tsx';
import { LoadingState } from '../../../ui/pages/loading_state.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { BookmarkItem, ExcerptItem, NoteItem } from './notes_items.tsx';
import type { NotesState } from './notes_state.ts';
import { notesTexts } from './notes_texts.ts';
import styles from './notes_view.module.css';

interface NotesViewProps {
  readonly state: NotesState;
  readonly theme: ReaderThemeColor;
  readonly onGoTo: (cfi: string) => void;
}

/** Tabs, search and items, the same in the reading screen's panel and on the page. Fills a column. */
export function NotesView({ state, theme, onGoTo }: NotesViewProps) {
  const context = useViewContext();
  const { tab, tabs, query } = state;
  if (!state.isCurrent) {
    const text = context.tr('登录状态已变更，请重新打开笔记', 'Your session changed. Reopen your notes.');
    return <p className={styles.ended}>{text}</p>;
  }
  return (
    <div className={styles.notes} data-night={theme === 'night'} data-testid="notes-page">
      <div className={styles.head}>
        <CapsuleSelector
          options={tabs.map((value) => ({ value, label: notesTexts(context, value).name }))}
          selected={tab}
          onChanged={state.setTab}
        />
        <VunaSearchField
          value={query}
          hint={notesTexts(context, tab).hint}
          testId="notes-search"
          onChange={state.setQuery}
        />
      </div>
      <div key={`${tab} ${query}`} className={styles.list} data-testid={`notes-list-${tabs.indexOf(tab)}`}>
        <Items state={state} onGoTo={onGoTo} />
      </div>
    </div>
  );
}

function Items(props: Omit<NotesViewProps, 'theme'>) {
  const { tab, query, excerpts, notes, bookmarks } = props.state;
  const { value, loading } = props.state[tab];
  const texts = notesTexts(useViewContext(), tab);
  if (!value && loading) return <LoadingState />;

  const show = <T,>(items: readonly T[], build: (item: T) => ReactNode) =>
    items.length > 0 ? (
      <SteppedList items={items}>{build}</SteppedList>
    ) : (
      <p className={styles.empty} data-testid="notes-empty">
        {value ? texts[query ? 'noMatch' : 'empty'] : texts.notLoaded}
      </p>
    );
  switch (tab) {
    case 'excerpts':
      return show(excerpts.matching(query), (item) => <ExcerptItem key={item.id} item={item} {...props} />);
    case 'notes':
      return show(notes.matching(query), (item) => <NoteItem key={item.id} item={item} {...props} />);
    case 'bookmarks':
      return show(bookmarks.matching(query), (item) => <BookmarkItem key={item.id} item={item} {...props} />);
  }
}
