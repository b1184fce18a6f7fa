/*
 * Runs SearchState against the test service, with replies held back, lost or replaced to bring
 * about the orders of events that matter. openSearch sets up each test and hands out the state
 * with two helpers: found waits for the first page, and hold keeps a reply back until it is
 * released. Checked are stale replies, failures on the device or the network, and what a tap opens
 * and reports.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { succeeded } from '../../../../service/replies.ts';
import { Held, lost, replaced } from '../../../../service/trouble.ts';
import { startServices } from '../../../app/testing/app_in_tests.ts';
import { FakeViewContext } from '../../../app/testing/fake_view_context.ts';
import { bookToImport } from '../../../data/library/testing/library_in_tests.ts';
import { SearchState } from './search_state.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

const search = '/api/app/v1/search';
const until = (isDone: () => unknown) => vi.waitUntil(isDone, { interval: 1, timeout: 10_000 });

async function openSearch() {
  const { scope, service } = await startServices('catalog');
  const context = new FakeViewContext('english', scope);
  const state = new SearchState(context);
  onTestFinished(() => state.dispose());
  // The hot board must be there before a test goes on: the fallback for a lost ranking takes its
  // books from it.
  await until(() => state.hot.value);
  // Reads state.results at every poll, so after a changed filter it waits for the new search. It
  // needs a submitted query, as results is undefined before.
  const found = async () => {
    await until(() => !state.results!.books.loadingFirst);
    return state.results!.books.items;
  };
  const hold = (path: string) => {
    const held = new Held();
    service.disturb(path, held.trouble);
    return held;
  };
  return { ...scope, service, context, state, found, hold };
}

test('suggestions are asked for after a pause in typing, and only those for the present text show', async () => {
  const { state, catalogRepository, hold } = await openSearch();
  const suggest = vi.spyOn(catalogRepository, 'suggest');
  const first = hold(`${search}/suggest`);
  state.change('s');
  // Comes within the pause after 's', whose timer it cancels, so 's' is not among the queries
  // asked for at the end.
  state.change('sn');
  await first.arrived;
  state.change(' soup ');
  first.release();
  await suggest.mock.results[0]!.value;
  // Gives the callbacks behind the late reply time to run; without it the next line could pass
  // before a stale list had a chance to show.
  await new Promise(setImmediate);
  expect([state.phase, state.suggestions.value]).toEqual(['typing', undefined]);
  await until(() => state.suggestions.value);
  expect(state.suggestions.value).toContainEqual(expect.objectContaining({ id: '102', text: 'Stone Soup' }));
  expect(suggest.mock.calls.map(([, query]) => query)).toEqual(['sn', 'soup']);
  state.change(' ');
  expect([state.phase, state.suggestions.value]).toEqual(['idle', undefined]);
});

test('a query is trimmed, kept in the history, and searched for also on a full device', async () => {
  const { state, found, searchHistory, preferences } = await openSearch();
  state.submit('  ');
  expect(state.phase).toBe('idle');
  // From here the device refuses to store anything, yet the history must hold the query in memory
  // and the search must go on.
  vi.spyOn(preferences, 'setAll').mockRejectedValue(new Error('full'));
  // Leaves the first tab so that the expectation below proves that submit goes back to 'all'.
  state.selectTab('authors');
  state.submit(' andersen ');
  expect(await found()).toHaveLength(3);
  expect([state.text, state.tab, searchHistory.items]).toEqual(['andersen', 'all', ['andersen']]);
  expect(state.results!.authors).toMatchObject([{ nameOrig: 'Hans Christian Andersen' }]);
});

test("a page that comes after the filter has changed doesn't join the list; the filter outlives the query", async () => {
  const { state, found, hold } = await openSearch();
  const languages = async () => [...new Set((await found()).map(({ lang }) => lang))];
  state.submit('a');
  expect(await found()).toHaveLength(20);
  // Set only once the first page is in, so it is the request for the second page that waits.
  const second = hold(search);
  const next = state.results!.books.loadNext();
  await second.arrived;
  state.applyFilter({ lang: 'fr' });
  await found();
  // Released after the French list has arrived, the latest moment at which the old page could
  // still join it.
  second.release();
  await next;
  expect(await languages()).toEqual(['fr']);
  state.change('e');
  state.submit('e');
  expect(await languages()).toEqual(['fr']);
});

test('a lost further page leaves the books and the authors of the first', async () => {
  const { state, found, service } = await openSearch();
  state.submit('a');
  await found();
  const { books, authors } = state.results!;
  service.disturb(search, lost);
  await books.loadNext();
  // A failed further page sets nextFailed and not error, so the 20 books already there stay on
  // show.
  expect([books.items.length, books.error, books.nextFailed]).toEqual([20, undefined, true]);
  // The same call serves as the retry, and this time the request gets through.
  await books.loadNext();
  expect(books.items.length).toBeGreaterThan(20);
  // The very same array, since only page 1 sets the authors.
  expect(state.results!.authors).toBe(authors);
});

test.each([
  ['the ranking', replaced(() => succeeded({ list: [{ book: { id: 7 } }] })), 1],
  ['the hot board, when the ranking is lost', lost, 5],
])('without a hit the books of %s are offered', async (_, trouble, count) => {
  const { state, service } = await openSearch();
  // A search reply without books, which is what sets off the fallback.
  service.disturb(
    search,
    replaced(() => succeeded({ books: [] })),
  );
  service.disturb('/api/app/v1/rankings/hot', trouble);
  state.submit('a');
  expect(await until(() => state.results!.fallback.value)).toHaveLength(count);
});

test('what is tapped opens; the typed text is kept, and reported with a catalogue book', async () => {
  const { state, context, library, bookRepository, catalogRepository, searchHistory } = await openSearch();
  await library.importFile(await bookToImport('Soups of the World'));
  await library.addToShelf('102', await bookRepository.getBook('102'));
  const click = vi.spyOn(catalogRepository, 'searchClick');
  // Gives the name of the route on top, followed by the arguments of any reported click, then goes
  // back to the first page for the next tap.
  const opened = (tap: () => void) => {
    click.mockClear();
    tap();
    const { name } = context.navigator.top;
    context.navigator.popToFirst();
    return [name, ...click.mock.calls.flat()];
  };
  const suggestion = (type: string) => () => state.openSuggest({ type, id: '9', text: 'Broth', sub: '', coverUrl: '' });
  // Looks the match up at the moment of the tap, because shelfMatches is replaced with each change
  // of the text.
  const shelfMatch = (imported: boolean) => () =>
    state.openShelfBook(state.shelfMatches.find((book) => book.imported === imported)!);

  // Nothing has been typed yet, so the click is not reported.
  expect(opened(() => state.openCatalogBook({ id: '101' }))).toEqual(['/book/101']);
  state.change('soup ');
  // An imported file is opened without a report, while the catalogue's book is reported with the
  // trimmed query.
  expect(opened(shelfMatch(true))).toEqual(['/reader']);
  expect(opened(shelfMatch(false))).toEqual(['/book/102', '102', 'soup']);
  expect(opened(suggestion('book'))).toEqual(['/book/9', '9', 'soup']);
  expect(opened(suggestion('author'))).toEqual(['/browse']);
  expect(opened(suggestion('phrase'))).toEqual(['/']);
  expect([state.phase, state.text]).toEqual(['results', 'Broth']);
  // The taps on 'soup' leave one entry, and the newest comes first. The wait is needed because the
  // state doesn't await the history.
  await vi.waitFor(() => expect(searchHistory.items).toEqual(['Broth', 'soup']));
});

test('a history that the device would bring back at the next start is not cleared in silence', async () => {
  const { state, context, searchHistory, preferences } = await openSearch();
  await searchHistory.add('soup');
  vi.spyOn(preferences, 'setAll').mockRejectedValue(new Error('full'));
  // Not awaited yet: it can't finish before the dialog is closed with true on the next line.
  const clearing = state.confirmClearHistory();
  context.navigator.top.close(true);
  await clearing;
  expect(context.toast).toBe('Could not clear the history. Try again.');
});
