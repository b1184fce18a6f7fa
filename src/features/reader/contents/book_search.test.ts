/*
 * Checks the search controller against a fake engine that only logs its calls, and then the text
 * field that drives it. The tests play the engine's part by calling the handlers with a generation
 * number, which decides whether a message belongs to the current search.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { BookSearchController } from './book_search_controller.ts';
import { SearchFieldState } from './search_field_state.ts';

function searchWithLog() {
  const log: string[] = [];
  const search = new BookSearchController({
    search: (query, generation) => void log.push(`${query} ${generation}`),
    cancelSearch: () => void log.push('cancel'),
  });
  return { search, log };
}

const hit = (label: string) => ({ label, cfi: '', excerpt: { before: '', match: '', after: '' } });

afterEach(() => vi.useRealTimers());

test('a new search starts afresh and hears nothing of the one before', () => {
  const { search, log } = searchWithLog();
  search.search('tea');
  search.handleEngineResult(1, [hit('old')]);
  search.handleEngineProgress(1, 3, 9);
  search.search(' samovar ');
  // Generation 1 is over since the second search began, so these three late messages must change
  // nothing.
  search.handleEngineResult(1, [hit('late')]);
  search.handleEngineProgress(1, 9, 9);
  search.handleEngineDone(1, true);
  expect(log).toEqual(['cancel', 'tea 1', 'cancel', 'samovar 2']);
  expect(search).toMatchObject({ results: [], done: 0, total: 0, searching: true, limited: false });

  search.handleEngineResult(2, [hit('A')]);
  // Grouping joins neighbours only, even across batches: A, A, B, A gives A2, B1 and a second
  // group A1.
  search.handleEngineResult(2, [hit('A'), hit('B'), hit('A')]);
  search.handleEngineDone(2, true);
  expect(search.grouped.map(({ label, results }) => label + results.length)).toEqual(['A2', 'B1', 'A1']);
  expect(search).toMatchObject({ searching: false, limited: true });

  // A blank query stops the running search and clears the hits but starts no new one, so the log
  // gains just a cancel.
  search.search('  ');
  expect(log.slice(4)).toEqual(['cancel']);
  expect(search).toMatchObject({ results: [], searching: false, limited: false });
});

test('the field searches once the typing rests, and takes the search along when it goes', () => {
  vi.useFakeTimers();
  const { search, log } = searchWithLog();
  const field = new SearchFieldState(search);
  for (const text of ['t', 'te', 'tea']) {
    field.type(text);
    // One millisecond short of the pause of 350, so each new text restarts the wait.
    vi.advanceTimersByTime(349);
  }
  expect(log).toEqual([]);
  vi.advanceTimersByTime(1);
  field.type('teapot');
  field.dispose();
  vi.runAllTimers();
  expect(log).toEqual(['cancel', 'tea 1', 'cancel']);
  expect(search.query).toBe('');
});
