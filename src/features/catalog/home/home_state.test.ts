/*
 * Runs `HomeState` against a test connection whose service can hold, lose or replace replies. The
 * tests count requests and look at the state between the steps, for most of the rules are about
 * order: which of two loads wins, what stays visible meanwhile, and when nothing may be asked
 * again.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { succeeded } from '../../../../service/replies.ts';
import { lost } from '../../../../service/trouble.ts';
import { CatalogConnection } from '../testing/catalog_connection.ts';
import { HomeState, recommendSize } from './home_state.ts';

const homePath = '/api/app/v1/discover/home';

// Puts the real clock back even after a failed test, so that later ones don't wait on a faked one.
afterEach(() => void vi.useRealTimers());

/**
 * The width of 390 starts the load and asks for six recommendations. `loading` is true from the
 * beginning, so the wait can't end before the load has.
 */
async function openHome(connection = new CatalogConnection()) {
  const state = new HomeState(connection);
  state.resize(390);
  await vi.waitUntil(() => !state.loading);
  return { connection, state, service: connection.service };
}

/**
 * A batch takes precedence over the recommendations that came with the home.
 */
const recommended = ({ home, batch }: HomeState) =>
  batch?.books ?? home?.sections.find((section) => section.type === 'recommend')?.items ?? [];

// 631 leaves 599 after the 32 of margin, just under the limit of 600, and gives 6. 632 leaves
// exactly 600 and gives two rows of four.
test.each([
  [631, 6],
  [632, 8],
  [1000, 12],
  [1200, 14],
])('a page %i wide asks for %i recommendations', (width, size) => expect(recommendSize(width)).toBe(size));

// The new guest changes the session while the first load is waiting for it. If that change started
// a load too, the count would be 2.
test('the first start asks once, though it makes its guest on the way', async () => {
  const { connection, state } = await openHome();
  await vi.waitUntil(() => state.keywords.texts.length > 0);
  expect(connection.countOf('discover/home')).toBe(1);
  expect(recommended(state)).toHaveLength(6);
});

test('another language clears the page at once, and a late reply for a third changes nothing', async () => {
  const { connection, state } = await openHome();
  // The French reply is held back until German has been chosen and loaded.
  const french = connection.hold('discover/home');
  const choosing = state.selectLang('fr');
  await french.arrived;
  // The home is gone, but the four languages stay, so the chips can still be used.
  expect([state.home, state.loading, state.languages.length]).toEqual([undefined, true, 4]);
  await state.selectLang('de');
  french.release();
  await choosing;
  await vi.waitUntil(() => !state.loading);
  expect(new Set(recommended(state).map(({ lang }) => lang))).toEqual(new Set(['de']));
  // German is chosen and fresh, so this asks nothing. The three requests are the first home,
  // French and German.
  await state.selectLang('de');
  expect(connection.countOf('discover/home')).toBe(3);
});

test('without the service the stored copy of that level shows, else nothing; its language chip tries again', async () => {
  const { connection, state, service } = await openHome();
  // The two lost replies go to the reload and to the load that saving level 4 starts; the next
  // request gets through.
  service.disturb(homePath, lost, 2);
  await state.load();
  expect([state.home?.isStoredCopy, state.canShowMore, recommended(state).length]).toEqual([true, false, 6]);

  await connection.learningProfile.save('en', { level: 4 });
  await vi.waitUntil(() => !state.loading);
  // The stored copy belongs to the earlier level and isn't shown for level 4.
  expect(state.home).toBeUndefined();
  // The language is the same, but with no fresh home the chip works as a retry.
  await state.selectLang('en');
  expect(state.home).toMatchObject({ level: 4, isStoredCopy: false });
});

test('a home shows even when its copy cannot be kept', async () => {
  const connection = new CatalogConnection();
  // The session is restored before the preferences begin to fail, so the failure meets the storing
  // of the home.
  await connection.session.restore();
  vi.spyOn(connection.device.preferences, 'set').mockRejectedValue(new Error('Full'));
  expect((await openHome(connection)).state.home?.isStoredCopy).toBe(false);
});

test('"Show more" goes round the batches, and a reload takes the place of one under way', async () => {
  const { connection, state } = await openHome();
  const first = recommended(state);
  await state.showMore();
  expect(state.batch?.page).toBe(2);
  expect(recommended(state)).not.toContainEqual(first[0]);
  // Page 2 was the last batch, so the next step leads back to page 1, which holds the same books
  // as the home.
  await state.showMore();
  expect(state.batch).toEqual({ page: 1, books: first });

  const held = connection.hold('discover/recommend');
  const more = state.showMore();
  await held.arrived;
  // The reload drops the batch that is still held, so releasing it afterwards must not change the
  // recommendations.
  await state.load();
  held.release();
  await more;
  expect(recommended(state)).toEqual(first);
});

test('a window that changes its width twice loads once, when it has come to rest', async () => {
  const { connection, state } = await openHome();
  // Faked only after the home is open, so the clock governs just the resize timer.
  vi.useFakeTimers();
  // 390 and 400 both ask for six, so nothing is started.
  state.resize(400);
  expect(state.canShowMore).toBe(true);
  state.resize(700);
  await vi.advanceTimersByTimeAsync(200);
  // Comes 200 ms into a delay of 250 and starts it anew. After another 200 ms there is still only
  // the first request.
  state.resize(1000);
  await vi.advanceTimersByTimeAsync(200);
  expect([state.canShowMore, connection.countOf('discover/home')]).toEqual([false, 1]);
  await vi.waitUntil(() => !state.loading);
  expect([state.home?.size, connection.countOf('discover/home')]).toEqual([12, 2]);
});

test('an ended session takes the home with it; a retry makes a new guest', async () => {
  const { connection, state, service } = await openHome();
  // The old session ends but the new guest doesn't come, which leaves no home and no load.
  service.disturb('/api/app/v1/auth/guest', lost);
  await connection.session.becomeNewGuest().catch(() => {});
  expect([state.home, state.loading]).toEqual([undefined, false]);
  await state.load();
  expect(state.home).toBeDefined();

  const guest = connection.hold('auth/guest');
  void connection.session.becomeNewGuest();
  await guest.arrived;
  // Here the guest is only late, so the load is waiting and the page counts as loading.
  expect([state.home, state.loading]).toEqual([undefined, true]);
  guest.release();
  await vi.waitUntil(() => state.home);
  // One request each for the start, the retry and the new guest. The load that failed without a
  // guest never reached the home's path.
  expect(connection.countOf('discover/home')).toBe(3);
});

test('unknown, empty and unreadable sections are left out', async () => {
  const connection = new CatalogConnection();
  // One unknown type, one author without an id, one collection whose title is a number, and one
  // good section without a title, which gets the default.
  const sections = [
    { type: 'banner' },
    { type: 'authors', authors: [{ name: 'No id' }] },
    { type: 'collections', collections: [{ id: 1, title: 5 }] },
    { type: 'levels', levels: [{ level: 2 }] },
  ];
  connection.service.on('GET', homePath, () => succeeded({ sections }));
  expect((await openHome(connection)).state.home?.sections).toMatchObject([{ type: 'levels', title: '分级阅读' }]);
});
