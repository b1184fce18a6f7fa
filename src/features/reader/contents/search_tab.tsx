import { useLayoutEffect, useRef } from 'react';
import { englishCount } from '../../../common/format/english_count.ts';
import type { SearchResult } from '../../../engine/worker/book_jobs.ts';
import { Spinner } from '../../../ui/controls/buttons.tsx';
import { Icon } from '../../../ui/controls/icons.tsx';
import unseenStyles from '../../../ui/controls/unseen.module.css';
import { type TextElement, TextInput } from '../../../ui/forms/text_input.tsx';
import { useNotifier, useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import type { BookSearchController } from './book_search_controller.ts';
import { SearchFieldState } from './search_field_state.ts';
import styles from './search_tab.module.css';

export interface SearchTabProps {
  readonly search: BookSearchController;
  readonly onSearchResult: (result: SearchResult) => void;
  readonly onCancel: () => void;
}

/** A field, and below it the hits in the book as they come in. */
export function SearchTab({ search, onSearchResult, onCancel }: SearchTabProps) {
  const { tr } = useViewContext();
  const state = useOwned(() => new SearchFieldState(search));
  const field = useRef<TextElement>(null);
  // Still within the tap that opened the tab: iPhones show no keyboard later.
  useLayoutEffect(() => field.current!.focus({ preventScroll: true }), []);
  // The panel or sheet keeps the focus, which would else fall out of it.
  const hideKeyboard = () => field.current!.closest<HTMLElement>('[tabindex]')!.focus({ preventScroll: true });
  const hint = tr('搜索本书内容', 'Search within this book');

  return (
    <>
      <div className={styles.field} role="search">
        <Icon name="search" size={18} />
        <TextInput
          ref={field}
          value={state.text}
          placeholder={hint}
          aria-label={hint}
          enterKeyHint="search"
          autoCapitalize="off"
          autoComplete="off"
          testId="book-search-field"
          onChange={(text) => state.type(text)}
          onSubmit={hideKeyboard}
        />
        {state.text !== '' && (
          <button
            type="button"
            className={styles.clear}
            aria-label={tr('清除', 'Clear')}
            data-testid="book-search-clear"
            onClick={() => {
              state.type('');
              field.current!.focus();
            }}
          >
            <Icon name="close-circle" size={16} />
          </button>
        )}
        <span className={styles.separator} />
        <button
          type="button"
          className={styles.cancel}
          data-testid="book-search-cancel"
          onClick={() => {
            hideKeyboard();
            onCancel();
          }}
        >
          {tr('取消', 'Cancel')}
        </button>
      </div>
      <ResultCount search={search} />
      <SearchBody
        search={search}
        onSearchResult={(result) => {
          hideKeyboard();
          onSearchResult(result);
        }}
      />
    </>
  );
}

/** Seen by nobody: the hits themselves show. */
function ResultCount({ search }: Pick<SearchTabProps, 'search'>) {
  const { tr } = useViewContext();
  const { finished, results } = useNotifier(search);
  const count = results.length;
  return (
    <p className={unseenStyles.unseen} role="status">
      {finished && count > 0 && tr(`找到 ${count} 条结果`, englishCount(count, 'result'))}
    </p>
  );
}

function SearchBody({ search, onSearchResult }: Omit<SearchTabProps, 'onCancel'>) {
  const { tr } = useViewContext();
  const { query, searching, results, done, total } = useNotifier(search);
  if (!searching && results.length === 0) {
    return (
      <div className={`${styles.body} ${styles.idle}`} data-testid="book-search-idle-scroll">
        {query !== '' && (
          <p role="status" data-testid="book-search-empty">
            {tr(`未找到「${query}」相关内容`, `No results for “${query}”`)}
          </p>
        )}
      </div>
    );
  }
  return (
    <div key={search.generation} className={styles.body} data-testid="book-search-results">
      {search.grouped.map((group, groupIndex) => (
        <section key={groupIndex}>
          <h3 className={styles.chapter} dir="auto">
            {group.label || tr('（无章节）', '(No chapter)')}
          </h3>
          {group.results.map((result, index) => (
            <button
              key={index}
              type="button"
              className={styles.hit}
              disabled={result.cfi === ''}
              onClick={() => onSearchResult(result)}
            >
              <span dir="auto">
                {result.excerpt.before}
                <mark>{result.excerpt.match}</mark>
                {result.excerpt.after}
              </span>
            </button>
          ))}
        </section>
      ))}
      {search.limited && (
        <p className={styles.note} data-testid="book-search-limited">
          {tr('仅显示前 100 条', 'Showing the first 100 results')}
        </p>
      )}
      {searching && (
        <p className={styles.note} data-testid="book-search-progress">
          <Spinner size={14} />
          {total < 1
            ? tr('搜索中…', 'Searching…')
            : tr(`已扫 ${done}/${total} 节`, `Searched ${done}/${total} sections`)}
        </p>
      )}
    </div>
  );
}
