/*
 * Runs the browse list state against an in-memory guide service and checks what it asks for and
 * which rows it keeps. Each test opens a fresh state through one helper, which waits for the first
 * page, so the first recorded request is that page. Later steps disturb, hold or replace replies
 * on the browse path and then look at rows, failure flags and the recorded queries. The held
 * replies make the order of overlapping requests certain: a test waits until the request has
 * arrived, acts, and then releases it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { addReadingGuide } from '../../../../service/calls/reading_guide.ts';
import { failed, succeeded } from '../../../../service/replies.ts';
import { Held, lost, replaced } from '../../../../service/trouble.ts';
import { browsePath, GuideInTests } from '../../../data/reading_guide/testing/guide_in_tests.ts';
import { type GuideBrowseOptions, GuideBrowseState } from './guide_browse_state.ts';

// One test switches to fake timers; restoring them here also covers the case where it fails
// halfway.
afterEach(() => void vi.useRealTimers());

async function opened(options: GuideBrowseOptions = {}) {
  const guide = new GuideInTests();
  const state = new GuideBrowseState(guide.repository, options, { language: 'en', publication: undefined }, () => 'en');
  await state.refresh();
  return { guide, state, list: state.list };
}

// The columns are the options, the start of the expected query, and whether the search field
// shows. An author with an id is asked for by id, one with an empty id by name, and neither sends
// a language.
test.each<[GuideBrowseOptions, string, boolean]>([
  [{}, 'view=books&language=en', true],
  [{ level: 3 }, 'view=books&language=en&level=3', false],
  [{ category: 'horror' }, 'view=books&language=en&category=horror', false],
  [{ author: { name: 'Aesop', id: 'aesop' } }, 'view=books&author_id=aesop', false],
  [{ author: { name: 'Anon', id: '' } }, 'view=books&author=Anon', false],
  [{ section: 'levels' }, 'view=books&language=en', false],
  [{ section: 'authors' }, 'view=authors', true],
  [{ section: 'categories' }, 'view=categories', false],
])('opened for %j it asks %s; search field: %s', async (options, query, hasSearch) => {
  const { guide, state, list } = await opened(options);
  expect([guide.asked, list.notice]).toEqual([[`${query}&locale=en&sort=recommended&limit=30`], undefined]);
  // Turns the level filter to the opposite of how the list was opened: level 3 is cleared, no
  // level becomes "2". The expected search field stays the same, since it depends on the options
  // and not on the current filters.
  state.filter({ level: options.level ? '' : '2' });
  expect(state.hasSearch).toBe(hasSearch);
});

test('pages are added to the end, one request at a time, and a lost one can be asked for again', async () => {
  const { guide, list } = await opened();
  guide.service.disturb(browsePath, lost);
  await list.loadNext();
  expect([list.items.length, list.loadMoreFailed, list.notice]).toEqual([30, true, undefined]);
  // Six calls in three pairs add 45 rows to the 30, yet only four requests are recorded in the
  // whole test. The second call of a pair must join or skip the running one, and a list at its end
  // must not ask again.
  for (let i = 0; i < 3; i++) await Promise.all([list.loadNext(), list.loadNext()]);
  expect([list.items.length, list.loadMoreFailed, guide.asked.length]).toEqual([75, false, 4]);
});

test('a page that only repeats rows ends the list', async () => {
  const { guide, list } = await opened();
  // Fetches the first page once more to replay its rows as the second page, with a cursor that
  // promises more. Taking that cursor at its word would make the list ask for the same rows
  // without end.
  const { data } = await (await guide.service.fetch(`http://service.test${browsePath}?${guide.asked[0]}`)).json();
  guide.service.on('GET', browsePath, () => succeeded({ ...data, next_cursor: 'again' }));
  await list.loadNext();
  expect([list.items.length, list.page?.nextCursor]).toEqual([30, undefined]);
});

test('a new publication starts the list again from the top; one taken back, or not served yet, leaves the rows', async () => {
  const { guide, list } = await opened();
  await list.loadNext();
  const { identity } = list;
  // Both changes below must fail the further page without touching the 60 rows or the identity:
  // first a 409 reply, then a publication numbered 0, lower than the one the rows came from.
  const refused = replaced(() => failed(409, 409, ''));
  const notServedYet = () => guide.service.disturb(browsePath, refused);
  const takenBack = () => addReadingGuide(guide.service, '0');
  for (const change of [notServedYet, takenBack]) {
    change();
    await list.loadNext();
    expect([list.items.length, list.loadMoreFailed, list.identity]).toEqual([60, true, identity]);
  }
  // A higher publication can't be mixed with rows of the older one, so 60 rows become the 30 of a
  // new first page, and the identity changes with them.
  addReadingGuide(guide.service, '2');
  await list.loadNext();
  expect([list.items.length, list.publication?.version]).toEqual([30, 2n]);
  expect(list.identity).not.toBe(identity);
});

test('typing drops a further page at once, and searches after a pause or on submitting', async () => {
  const { guide, state, list } = await opened();
  const held = new Held();
  guide.service.disturb(browsePath, held.trouble);
  const further = list.loadNext();
  await held.arrived;
  // The timers are faked before the first change of the query, so that the search delay is under
  // the test's control.
  vi.useFakeTimers();
  state.changeQuery('dr');
  held.release();
  await further;
  // The released page has added nothing, and asking for the next one does nothing either, because
  // the list already counts as loading for the new text.
  await list.loadNext();
  expect([list.items.length, list.loading]).toEqual([30, true]);

  // At 299 ms the first pause is 1 ms short. The second change restarts it, so "dr" is never sent
  // and "dracula" goes out 300 ms later.
  await vi.advanceTimersByTimeAsync(299);
  state.changeQuery('dracula');
  await vi.advanceTimersByTimeAsync(300);
  await vi.waitFor(() => expect(list.items.map(({ title }) => title)).toEqual(['Dracula']));
  // No pause is running here, so this submit sends nothing. The one after "gatsby" searches at
  // once and cancels its timer, which is why 300 ms more bring no second request.
  state.submitQuery();
  state.changeQuery('gatsby');
  state.submitQuery();
  await vi.waitFor(() => expect(list.items).toHaveLength(1), { interval: 1, timeout: 250 });
  await vi.advanceTimersByTimeAsync(300);
  // Skips the first page and the held further page.
  expect(guide.asked.slice(2).map((query) => new URLSearchParams(query).get('q'))).toEqual(['dracula', 'gatsby']);
});

test('the late reply to an old filter is dropped', async () => {
  const { guide, state, list } = await opened();
  const held = new Held();
  guide.service.disturb(browsePath, held.trouble);
  const old = state.refresh();
  await held.arrived;
  state.filter({ language: 'de' });
  expect(list.items).toEqual([]);
  await vi.waitFor(() => expect(list.loading).toBe(false));
  // The old reply is released only after the German list has finished loading, so it arrives last
  // and would overwrite the newer rows if it were accepted.
  held.release();
  await old;
  expect(new Set(list.items.map(({ language }) => language))).toEqual(new Set(['de']));
});
