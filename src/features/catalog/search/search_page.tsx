/*
 * Shows the search as one page whose body follows the state's phase: idle, typing or results. One
 * SearchState feeds the field, the tabs, the filter menus and the body, and their callbacks go
 * back into it. The tabs and menus exist only while there are results.
 */
import { type RefObject, useLayoutEffect, useRef } from 'react';
import { FilterMenu } from '../../../ui/books/filter_menu.tsx';
import type { TextElement } from '../../../ui/forms/text_input.tsx';
import { useRotatingHint } from '../../../ui/forms/vuna_search_bar.tsx';
import { VunaSearchField } from '../../../ui/forms/vuna_search_field.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { IdleBody } from './idle_body.tsx';
import { ResultsBody, SearchResultTabs } from './results_body.tsx';
import { searchFilters } from './search_filters.ts';
import { SearchState } from './search_state.ts';
import { TypingBody } from './typing_body.tsx';

export function SearchPage() {
  const context = useViewContext();
  const state = useOwned(() => new SearchState(context));
  // submits is a count and not a flag, so that a repeated submit runs the blur below again. At 0
  // the field keeps the focus it gets on opening.
  const { phase, results, tab, submits } = state;
  const input = useRef<TextElement>(null);
  const scroller = useRef<HTMLDivElement>(null);
  // Each search makes a new results object, so a changed filter also returns to the top, while a
  // further page, which joins the same object, leaves the place alone.
  useLayoutEffect(() => void scroller.current!.scrollTo({ top: 0 }), [phase, results, tab]);
  // The keyboard would cover half of the results.
  useLayoutEffect(() => void (submits > 0 && input.current!.blur()), [submits]);

  // The menu's key holds the tab and the submits but not the filters, so picking an option doesn't
  // mount the menu anew.
  return (
    <PageScaffold
      searchField={<QueryField state={state} input={input} />}
      barBottom={
        results && (
          <>
            <SearchResultTabs current={tab} onSelect={state.selectTab} />
            {/* A new one has no panel open. */}
            {tab !== 'authors' && <FilterMenu key={`${tab} ${submits}`} filters={searchFilters(context, state)} />}
          </>
        )
      }
      scroller={scroller}
      wide
      testId="nav-search"
    >
      {phase === 'idle' && <IdleBody state={state} />}
      {phase === 'typing' && <TypingBody state={state} />}
      {results && <ResultsBody state={state} results={results} />}
    </PageScaffold>
  );
}

/** Apart from the page, so that a new hint doesn't draw the results again. */
function QueryField({ state, input }: { readonly state: SearchState; readonly input: RefObject<TextElement | null> }) {
  // Also the hint whenever useRotatingHint has none to give.
  const label = useViewContext().tr('搜索书名、作者', 'Search books or authors');
  return (
    <VunaSearchField
      value={state.text}
      hint={useRotatingHint(state.hot.value?.keywords ?? [], input) ?? label}
      label={label}
      onChange={state.change}
      onSubmit={state.submit}
      inputRef={input}
      autoFocus
      testId="search-input"
      clearTestId="search-input-clear"
    />
  );
}
