/*
 * Tests BrowseState against a CatalogConnection: which parameters it asks for, which category
 * chips and languages it offers, and how it behaves when replies fail or come late. Most tests
 * start with browse, which returns once the first load is done. The offline test builds its state
 * by hand, since that wait would not end while the requests fail.
 */
import { expect, test, vi } from 'vitest';
import { lost } from '../../../../service/trouble.ts';
import type { BrowseQuery } from '../../../data/catalog/browse_query.ts';
import { CatalogConnection } from '../testing/catalog_connection.ts';
import { BrowseState } from './browse_state.ts';

async function browse(query: BrowseQuery) {
  const connection = new CatalogConnection();
  const books = vi.spyOn(connection.catalogRepository, 'books');
  const state = new BrowseState(connection.catalogRepository, query);
  // The category tree loads apart from the books, so the wait covers both. An author list is not
  // made to wait for the roots.
  await vi.waitUntil(() => state.list.loaded && (state.mode === 'author' || state.roots.length > 0));
  // Writes the last request as text such as "level=3 sort=rating". Empty parameters, the page and
  // the facets are left out, so a row names just what narrows or sorts the list.
  const lastAsked = () =>
    Object.entries(books.mock.lastCall![0])
      .filter(([key, value]) => value !== '' && key !== 'page' && key !== 'facets')
      .map(([key, value]) => `${key}=${value}`)
      .join(' ');
  return { connection, state, lastAsked };
}

// Clearing doesn't always lead back to the first request. A sort from the query gives way to hot,
// and fable widens to children, the whole it is part of; poetry stays. The language, author or
// level of the query remains.
test.each<[BrowseQuery, string, string]>([
  [{ title: '分级阅读', lang: 'en' }, 'lang=en level=1 sort=hot', 'lang=en level=1 sort=hot'],
  [{ title: '', level: 3, sort: 'rating' }, 'level=3 sort=rating', 'level=3 sort=hot'],
  [{ title: '新书上架', lang: 'all' }, 'sort=new', 'sort=new'],
  [{ title: 'Aesop', author: 'aesop' }, 'author=aesop sort=hot', 'author=aesop sort=hot'],
  [{ title: '儿童文学', category: 'fable' }, 'category=fable sort=hot', 'category=children sort=hot'],
  [{ title: '诗歌', category: 'poetry' }, 'category=poetry sort=hot', 'category=poetry sort=hot'],
  [{ title: '经典必读' }, 'sort=hot', 'sort=hot'],
])('%j asks for %s, and with its filters cleared for %s', async (query, first, cleared) => {
  const { state, lastAsked } = await browse(query);
  expect(lastAsked()).toBe(first);
  // Filters unlike those of the queries are set first, so that clearing has something to undo.
  await state.change({ level: '5', words: 'l', lang: 'fr' });
  await state.clearFilters();
  expect(lastAsked()).toBe(cleared);
});

// fable shows itself and its sibling; poetry has no branch and so no chips.
test('the chips are the parts of the category asked for, or the roots without one', async () => {
  const chips = async (category?: string) =>
    (await browse({ title: '', category })).state.branch?.parts.map(({ id }) => id);
  expect(await chips('fable')).toEqual(['fairy_tale', 'fable']);
  expect(await chips()).toContain('children');
  expect(await chips('poetry')).toBeUndefined();
});

test('a list opened offline gets its chips with the retry', async () => {
  const { service, catalogRepository, session } = new CatalogConnection();
  await session.restore();
  for (const name of ['books', 'categories']) service.disturb(`/api/app/v1/${name}`, lost, 99);
  const tree = vi.spyOn(catalogRepository, 'categories');
  const state = new BrowseState(catalogRepository, { title: '', category: 'fable' });
  // Both requests must have failed before the service calms down; otherwise the tree could still
  // load by itself and the retry would prove nothing.
  await vi.waitUntil(() => state.list.error && tree.mock.settledResults[0]?.type === 'rejected');
  service.calm();
  await state.change({});
  // Polled, as the tree may arrive after the books that change waits for.
  await expect.poll(() => state.branch?.whole).toBe('children');
});

test('a further page of the old filter does not join the new list', async () => {
  const { connection, state } = await browse({ title: '' });
  const held = connection.hold('books');
  const next = state.list.loadNext();
  // The next page must be under way before the filter changes, or there would be no late reply to
  // reject.
  await held.arrived;
  await state.change({ level: '5' });
  // The old page arrives after the new list is complete. If it were joined, more than the two
  // books of level 5 would be listed.
  held.release();
  await next;
  expect(state.list.items.map(({ level }) => level)).toEqual([5, 5]);
});

test('a chosen language leaves the others to choose from', async () => {
  const { state } = await browse({ title: '' });
  await state.change({ lang: 'fr' });
  // The filter leaves four French books, yet the four languages stay on offer.
  expect([state.list.items.length, state.languages.length]).toEqual([4, 4]);
  // A language given by the query is fixed, so it is the sole one left.
  expect((await browse({ title: '', lang: 'fr' })).state.languages).toHaveLength(1);
});
