/*
 * Checks that installing tokens for an unchanged account leaves the library, the search history,
 * the reading timer and a write under way undisturbed. The test opens these on one session, holds
 * back a record write, installs the session's own pair again and then looks for side effects.
 */
import { expect, test, vi } from 'vitest';
import { SearchHistory } from '../history/search_history.ts';
import { openLibraryOn } from '../library/testing/library_in_tests.ts';
import { ReadingTimeTracker } from '../reading/reading_time_tracker.ts';
import { bookOf, openStore, range } from '../reading/testing/reading_in_tests.ts';

test.each([true, false])(
  'new tokens of the same account stop and clear nothing (device only: %s)',
  async (localOnly) => {
    // Only intervals are faked, so promises still settle by themselves while the test decides when
    // the tracker's time passes.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    const { session, store, device } = openStore({ localOnly });
    await session.restore();
    const library = await openLibraryOn({ session, device }, localOnly);
    const { generation } = library;
    const searches = new SearchHistory(device.preferences, session);
    await searches.add('emma');
    const tracker = new ReadingTimeTracker(session, device.preferences);
    tracker.start('imp_1');
    await store.ensureRound(bookOf('imp_1'));
    const shown = vi.fn();
    searches.addListener(shown);

    const renewed = new Promise<void>((resolve) => session.addListener(resolve));
    const setAll = device.records.setAll.bind(device.records);
    // Holds the first write until the session notifies its listeners, so that it straddles the
    // token change. Later writes go straight through.
    vi.spyOn(device.records, 'setAll').mockImplementationOnce((changes) => renewed.then(() => setAll(changes)));
    const recording = store.recordRead('imp_1', [range(1, 1, 0, 9)], 5);
    await session.installTokens(session.tokens!.pair, () => {});

    await recording;
    vi.advanceTimersByTime(5000);
    expect(ReadingTimeTracker.readTotal(device.preferences, 'imp_1', session.localScope.userId)).toBe(5);
    expect(library.generation).toBe(generation);
    expect(shown).not.toHaveBeenCalled();
    library.dispose();
    vi.useRealTimers();
  },
);
