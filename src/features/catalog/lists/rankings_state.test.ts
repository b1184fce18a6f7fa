/*
 * Tests RankingsState against a test connection whose replies can be held back, replaced or made
 * to fail. They cover which ranking is shown first, which of several overlapping choices wins, and
 * how ranks and failures behave over the pages.
 */
import { expect, test, vi } from 'vitest';
import { succeeded } from '../../../../service/replies.ts';
import { lost } from '../../../../service/trouble.ts';
import { CatalogConnection } from '../testing/catalog_connection.ts';
import { RankingsState } from './rankings_state.ts';

/**
 * Waits for the rankings and the first page of books, as loading covers both. The blank language
 * is trimmed away and becomes "all".
 */
async function open(key: string | undefined, connection = new CatalogConnection()) {
  const state = new RankingsState(connection.catalogRepository, ' ', key);
  await vi.waitUntil(() => !state.loading);
  return state;
}

// A key that the service doesn't list, or none, falls back to the first ranking; 20 is the page
// size that the state asks for.
test.each([
  ['short', 'short'],
  ['unheard-of', 'hot'],
  [undefined, 'hot'],
])('opened for %s it shows %s', async (key, shown) => {
  const state = await open(key);
  expect([state.lang, state.selected?.key, state.list.items.length]).toEqual(['all', shown, 20]);
});

// Both slow requests must have arrived before "es" is chosen, and are released only after it has
// loaded. Their late replies then have the chance to overwrite the list, and must not.
test('of two quick choices the second holds', async () => {
  const connection = new CatalogConnection();
  const state = await open('hot', connection);
  const [tab, language] = [connection.hold('rankings/new'), connection.hold('rankings')];
  const slow = [state.select('new'), state.selectLang('fr')];
  await Promise.all([tab.arrived, language.arrived]);
  await state.selectLang('es');
  tab.release();
  language.release();
  await Promise.all(slow);
  expect(state.list.items.map(({ book }) => book.lang)).toEqual(['es', 'es', 'es', 'es']);
});

// Two books a page, without ranks: page 2 starts behind two books, so its own get 3 and 4. The
// lost request in between leaves the first two standing, and failed stays false because the list
// has loaded.
test('ranks that the service leaves out count on over the pages, and a failed page keeps the list', async () => {
  const connection = new CatalogConnection();
  connection.service.on('GET', '/api/app/v1/rankings/hot', ({ url }) =>
    succeeded({ total: 4, list: ['a', 'b'].map((id) => ({ book: { id: id + url.searchParams.get('page') } })) }),
  );
  const state = await open('hot', connection);
  connection.service.disturb('/api/app/v1/rankings/hot', lost);
  await state.list.loadNext();
  expect([state.failed, state.list.items.length]).toEqual([false, 2]);
  await state.list.loadNext();
  expect(state.list.items.map(({ rank }) => rank)).toEqual([1, 2, 3, 4]);
});
