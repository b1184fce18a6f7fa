/*
 * Runs the home state against a simulated service and device, and checks which works, notice and
 * stored choices result. `setUp` wires the state to real preferences kept on the fake device, so
 * passing it the result of `guide.restart()` plays a later start over what an earlier one stored.
 * The tests then drive the list and the choices, take the guide offline or change its replies, and
 * compare the shown ids, the notice or the queries that were asked.
 */
import { expect, test, vi } from 'vitest';
import { addReadingGuide } from '../../../../service/calls/reading_guide.ts';
import { Held } from '../../../../service/trouble.ts';
import { ReadingGuidePreferences } from '../../../data/reading_guide/reading_guide_preferences.ts';
import { browsePath, GuideInTests } from '../../../data/reading_guide/testing/guide_in_tests.ts';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { Faults } from '../../../platform/testing/faults.ts';
import { GuideHomeState } from './guide_home_state.ts';

function setUp(guide = new GuideInTests()) {
  // Read again at each load, so a test can turn the phone by changing this same object. Three
  // columns make a limit of 2 * 3 = 6 works.
  const screen = { locale: 'zh-Hans', columns: 3 };
  const state = new GuideHomeState(
    guide.repository,
    new ReadingGuidePreferences(guide.device.preferences),
    () => screen,
  );
  const { list } = state;
  // The choosing methods resolve when the choice is stored, not when the new works have come, so a
  // test must wait for the list separately.
  const settled = () => vi.waitFor(() => expect(list.loading).toBe(false), { interval: 1 });
  return { guide, screen, state, list, settled, ids: () => list.items.map(({ id }) => id) };
}

test('each language has its own level, also after a restart', async () => {
  const { guide, state, list, settled } = setUp();
  await list.loadFirst();
  await state.chooseLevel(2);
  await state.chooseLanguage('fr');
  // The publication has no Italian, so this is ignored and French stays. French has no level,
  // because 2 was saved under the language in effect before it.
  await state.chooseLanguage('it');
  await settled();
  expect([state.effectiveLanguage, state.effectiveLevel, list.items[0]!.language]).toEqual(['fr', undefined, 'fr']);

  const later = setUp(await guide.restart());
  await later.list.loadFirst();
  await later.state.chooseLanguage('en');
  await later.settled();
  expect(later.guide.asked.map((query) => query.split('&locale')[0])).toEqual([
    'view=home&language=fr',
    'view=home&language=en&level=2',
  ]);
});

test('a choice that cannot be stored holds all the same', async () => {
  const { state } = setUp(new GuideInTests(undefined, new FakeDevice(new Faults('stop', 1))));
  await expect(state.chooseLevel(4)).rejects.toThrow('Test fault');
  expect(state.effectiveLevel).toBe(4);
});

test('a language that the publication lacks gives way to all', async () => {
  const guide = new GuideInTests();
  // After the load neither value is in effect: the language falls back to "", and the level is
  // looked up under "", where none was saved.
  await new ReadingGuidePreferences(guide.device.preferences).save('it', 3);
  const { state, list } = setUp(guide);
  await list.loadFirst();
  expect([state.effectiveLanguage, state.effectiveLevel, list.page?.total, list.notice]).toEqual([
    '',
    undefined,
    120,
    undefined,
  ]);
});

test('batches replace each other, the first follows the last, and offline the stored ones serve', async () => {
  const { guide, state, list, settled, ids } = setUp();
  await state.chooseLevel(2);
  await settled();
  const first = ids();
  await list.loadNext();
  const second = ids();
  // Two batches of at most six cover the whole total, which is why the next call can be expected
  // to come round to the first.
  expect(new Set([...first, ...second]).size).toBe(list.page!.total);
  await list.loadNext();
  expect(ids()).toEqual(first);
  guide.goOffline();
  await list.loadNext();
  expect([ids(), list.notice]).toEqual([second, 'saved']);
});

test('offline the works stay when the phone is turned or the interface changes, but not for another level', async () => {
  const { guide, screen, state, list, settled, ids } = setUp();
  await list.loadFirst();
  await list.loadNext();
  const shown = ids();
  guide.goOffline();
  // The third batch was not fetched while online, so there is nothing stored to put in place of
  // the second.
  await list.loadNext();
  expect([ids(), list.notice]).toEqual([shown, 'noBatch']);
  Object.assign(screen, { locale: 'en', columns: 5 });
  await list.loadFirst();
  expect([ids(), list.notice]).toEqual([shown, 'stale']);
  await state.chooseLevel(5);
  await settled();
  expect([ids(), list.notice, state.languageChoices.length]).toEqual([[], 'unavailable', 4]);
});

test('a stored page shows while the service is silent, and is called stored once the wait is over', async () => {
  const first = setUp();
  await first.list.loadFirst();
  const { guide, list, ids } = setUp(await first.guide.restart());
  const held = new Held();
  guide.service.disturb(browsePath, held.trouble);
  // Set before the load starts, so that its wait runs on the fake clock and 20 seconds can pass at
  // once.
  vi.useFakeTimers();
  try {
    void list.loadFirst();
    await held.arrived;
    await vi.advanceTimersByTimeAsync(19_999);
    expect([ids(), list.loading, list.notice]).toEqual([first.ids(), true, undefined]);
    await vi.advanceTimersByTimeAsync(1);
    expect([ids(), list.loading, list.notice]).toEqual([first.ids(), false, 'stale']);
  } finally {
    vi.useRealTimers();
  }
});

test('an older reply is asked for once more; a service that stays behind leaves the works with a notice', async () => {
  const { guide, list } = setUp();
  addReadingGuide(guide.service, '12');
  await list.loadFirst();
  guide.changeReplies({ version: '11' });
  await list.loadFirst();
  expect(list.notice).toBeUndefined();
  addReadingGuide(guide.service, '11');
  await list.loadFirst();
  // One request for the first load and two for each later one, since a reply older than version 12
  // is asked for again: 1 + 2 + 2 = 5.
  expect([list.items.length, list.notice, guide.asked.length]).toEqual([6, 'stale', 5]);
});
