import { expect, test } from 'vitest';
import type { ReadingGuideBrowseQuery } from '../../src/data/reading_guide/guide_query.ts';
import { allBooks, GuideInTests } from '../../src/data/reading_guide/testing/guide_in_tests.ts';

const { repository } = new GuideInTests();
const ask = (query: Partial<ReadingGuideBrowseQuery>, cursor?: string) =>
  repository.fetchPage({ ...allBooks, ...query }, cursor);

test('every work and every author passes the checks of the app, and comes once', async () => {
  for (const view of ['books', 'authors'] as const) {
    const pages = [await ask({ view })];
    while (pages.at(-1)!.nextCursor) pages.push(await ask({ view }, pages.at(-1)!.nextCursor));
    const ids = pages.flatMap(({ publication, authorRows }) => [
      ...publication.items.map(({ id }) => id),
      ...authorRows.map(({ key }) => key),
    ]);
    expect([ids.length, new Set(ids).size]).toEqual([pages[0]!.total, pages[0]!.total]);
  }
});

test.each(['en', 'de', ''])('in "%s" each count is what a tap opens, whatever level is chosen', async (language) => {
  const home = await ask({ view: 'home', language, level: 1, limit: 6 });
  expect(home.publication.languages).toEqual(['de', 'en', 'es', 'fr']);
  expect([home.levelCounts.size, home.authorRows.length, home.categoryCounts.size > 4]).toEqual([5, 6, true]);
  for (const [level, count] of home.levelCounts) expect((await ask({ language, level })).total).toBe(count);
  for (const [category, count] of home.categoryCounts) expect((await ask({ language, category })).total).toBe(count);
  for (const { profile, name, itemCount } of home.authorRows) {
    expect((await ask({ authorId: profile?.id, author: name })).total).toBe(itemCount);
  }
});

test.each([
  ['miserables', 'Les Misérables'],
  ["alice's carroll", 'Alice’s Adventures in Wonderland'],
  ['德古拉', 'Dracula'],
])('a search for "%s" finds %s', async (query, title) => {
  expect((await ask({ query })).publication.items.map((item) => item.title).join()).toContain(title);
});
