/*
 * Runs the browse and search histories against a fake device and a service connection, checking
 * order, limits, storage and what happens when the account changes. `open` builds both histories
 * over one device and one session. A test that needs a second start opens again on the restarted
 * device or on its stored data, and restores the session before it uses the lists.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { Faults } from '../../platform/testing/faults.ts';
import { SessionChangedException } from '../api/api_exception.ts';
import { ServiceConnection } from '../testing/service_connection.ts';
import { BrowseEntry, BrowseHistory, distinctBooksInMonth } from './browse_history.ts';
import { SearchHistory } from './search_history.ts';

beforeEach(() => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  // Only `Date` is faked, so promises and timers still run by themselves while a test moves the
  // day by hand. The date is local noon on 7 March 2026, as months count from 0.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 7, 12) });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/**
 * Histories from one call share the session, so a change of account reaches both. Passing a device
 * in lets a later call find what an earlier one stored.
 */
async function open(device = new FakeDevice()) {
  const connection = new ServiceConnection({ device, readerBootstrap: false });
  const { session } = connection;
  const visits = new BrowseHistory(device.preferences, session);
  const searches = new SearchHistory(device.preferences, session);
  return { ...connection, visits, searches, stored: device.stored.preferences };
}

const book = (id: string) => ({ id, title: `Book ${id}`, author: '', coverUrl: '' });
const ids = ({ entries }: BrowseHistory) => entries.map(({ id }) => id).join(' ');

// The visit made before the session is restored leaves no entry. On 7 March a, b, a gives "a b",
// and the empty id is ignored; b on 8 March makes "b a b", which is two different books in March
// and none in April.
test('each book is listed once a day, the latest first, and the oldest visits go', async () => {
  const { visits, session, device } = await open();
  await visits.record(book('early'));
  expect(ids(visits)).toBe('');
  await session.restore();
  for (const id of ['a', 'b', 'a', '']) await visits.record(book(id));
  vi.setSystemTime(new Date(2026, 2, 8, 12));
  await visits.record(book('b'));
  expect(ids(visits)).toBe('b a b');
  expect([
    distinctBooksInMonth(visits.entries, new Date()),
    distinctBooksInMonth(visits.entries, new Date(2026, 3)),
  ]).toEqual([2, 0]);

  // With 299 more visits there would be 302 entries. The cut to 300 drops both of 7 March, so the
  // last one left is b from 8 March, and it must survive the restart with its time intact.
  for (let i = 0; i < 299; i++) await visits.record(book(String(i)));
  const later = await open(device.restart());
  await later.session.restore();
  await later.visits.load();
  expect([later.visits.entries.length, later.visits.entries.at(-1)]).toEqual([
    300,
    new BrowseEntry('b', 'Book b', '', '', new Date(2026, 2, 8, 12)),
  ]);
});

test.each(['Asia/Shanghai', 'America/New_York'])(
  'a visit on the edge of a month counts for that month in %s',
  (zone) => {
    vi.stubEnv('TZ', zone);
    // Entries are stored in UTC but counted by local month. In Shanghai 00:30 on 1 March is still
    // 28 February in UTC, and in New York 23:30 on 31 March is already 1 April, so counting by the
    // stored text would miss one of them. The dates are made after the zone is set, as they depend
    // on it.
    for (const time of [new Date(2026, 2, 1, 0, 30), new Date(2026, 2, 31, 23, 30)]) {
      const entry = BrowseEntry.fromJson(new BrowseEntry('a', '', '', '', time).toJson());
      expect(distinctBooksInMonth([entry], new Date(2026, 2, 15))).toBe(1);
    }
  },
);

test('the last ten searches are kept, each once and trimmed', async () => {
  const { searches, session, stored } = await open();
  await session.restore();
  // The blank query is skipped. After 1 to 9 the list is full with emma last; " 3 " is trimmed and
  // moves the existing 3 to the front, then austen pushes emma out.
  for (const query of ['emma', ' ', ...'123456789', ' 3 ', 'austen']) await searches.add(query);
  expect(searches.items.join(' ')).toBe('austen 3 9 8 7 6 5 4 2 1');
  await searches.clear();
  expect([searches.items, [...stored.keys()].filter((key) => key.includes('search'))]).toEqual([[], []]);

  const { preferences } = new FakeDevice();
  // Without a session the list is still stored, and a second history on the same preferences reads
  // it back.
  await new SearchHistory(preferences, undefined).add('offline');
  const again = new SearchHistory(preferences, undefined);
  await again.load();
  expect(again.items).toEqual(['offline']);
});

test('another account never sees the list, nor takes over what was under way', async () => {
  const { searches, session, service, stored } = await open();
  await session.restore();
  await searches.add('mine');
  const seen: string[] = [];
  searches.addListener(() => seen.push(searches.items.join(' ')));
  // The id is read before the account is revoked, because the last check looks for the first
  // account's list under it.
  const old = session.scope.userId!;
  service.accounts.revoke(old);
  const client = new ServiceConnection({ service }).client;
  const refused = session.authenticatedResponse(client, (token) => ({
    method: 'GET',
    url: `${session.origin}/api/app/v1/shelf`,
    headers: { Authorization: `Bearer ${token}` },
  }));
  await expect(refused).rejects.toThrow(SessionChangedException);
  await searches.load();
  await searches.add('theirs');
  // The first notice after the change must already show an empty list. The new query lands in a
  // list of its own, and the first account's stored list stays as it was.
  expect([seen.at(0), searches.items, stored.get(`vuna.search.history.owner.v1.${old}`)]).toEqual([
    '',
    ['theirs'],
    '["mine"]',
  ]);
});

test('a list that was emptied while it was read stays empty', async () => {
  const first = await open();
  await first.session.restore();
  await first.searches.add('emma');
  const { searches, session } = await open(first.device.restart());
  await session.restore();
  // The load is started but not awaited, so the clearing overlaps it; what the load read must not
  // bring emma back.
  const reading = searches.load();
  await Promise.all([searches.clear(), reading]);
  expect(searches.items).toEqual([]);
});

test('a refused write is told, and a damaged list counts as empty', async () => {
  const first = await open();
  await first.session.restore();
  const { preferences, secrets } = first.device.stored;
  // A lone brace is not valid JSON, so the stored list can't be parsed.
  preferences.set(`vuna.search.history.owner.v1.${first.session.scope.userId}`, '{');
  const { searches, session } = await open(new FakeDevice(new Faults('fail', 1), { preferences, secrets }));
  await session.restore();
  await expect(searches.add('emma')).rejects.toThrow('历史记录保存失败');
  // The failed write rejects the call, yet the query stays in the list in memory. After `dispose`,
  // adding is refused with the same exception as a changed session.
  expect(searches.items).toEqual(['emma']);
  searches.dispose();
  await expect(searches.add('austen')).rejects.toThrow(SessionChangedException);
});
