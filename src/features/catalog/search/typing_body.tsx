/*
 * Lists what can be tapped while the reader types: first the search for the text itself, then
 * matches on the shelf, then the catalogue's suggestions. Each tap goes back to SearchState.
 */
import { SteppedList } from '../../../ui/lists/stepped_list.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { SearchApiSuggestRow, SearchShelfSuggestRow, SearchSuggestRow } from './search_rows.tsx';
import type { SearchState } from './search_state.ts';

export function TypingBody({ state }: { readonly state: SearchState }) {
  const { tr } = useViewContext();
  // The suggestions have no value until the pause and the reply are over; until then the first two
  // parts stand alone.
  const { query, shelfMatches, suggestions } = state;
  return (
    <>
      <SearchSuggestRow testId="search-submit" onTap={() => state.submit(query)}>
        {tr(`搜索“${query}”`, `Search for “${query}”`)}
      </SearchSuggestRow>
      <SteppedList items={shelfMatches}>
        {(book) => <SearchShelfSuggestRow key={book.id} book={book} query={query} onOpen={state.openShelfBook} />}
      </SteppedList>
      {suggestions.value?.map((item, i) => (
        <SearchApiSuggestRow
          key={i}
          item={item}
          query={query}
          testId={`search-suggest-${i}`}
          onTap={() => state.openSuggest(item)}
        />
      ))}
    </>
  );
}
