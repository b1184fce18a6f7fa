/*
 * Checks that the tables of locations and page counts survive a restart, that unusable ones load
 * as undefined, and that page counts outlast a failed write. The tests run both caches on the
 * records of a fake device. Page counts also sit in a static map shared by all instances, so it
 * has to be cleared wherever a load is meant to reach the records.
 */
import { beforeEach, expect, test } from 'vitest';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { Faults } from '../../../platform/testing/faults.ts';
import { LocationsCache } from './locations_cache.ts';
import { WholeBookPagesCache } from './whole_book_pages_cache.ts';

beforeEach(() => WholeBookPagesCache.clearMemory());

test('tables are found after a restart, each under its own book and layout', async () => {
  const device = new FakeDevice();
  const locations = {
    total: 2,
    locations: [
      { section: 0, block: 3, offset: 17 },
      { section: 4, block: 0, offset: 0 },
    ],
  };
  await new LocationsCache(device.records).save('book', 'engine-v1', locations);
  await new WholeBookPagesCache(device.records).save('book', 'small', { total: 9, prefix: [0, 4] });
  await new WholeBookPagesCache(device.records).save('book', 'large', { total: 20, prefix: [0, 11] });
  // Otherwise the static map would answer the loads below and the restarted records would go
  // untested.
  WholeBookPagesCache.clearMemory();

  const { records } = device.restart();
  const locationsCache = new LocationsCache(records);
  const pagesCache = new WholeBookPagesCache(records);
  expect(await locationsCache.load('book', 'engine-v1')).toEqual(locations);
  expect(await locationsCache.load('book', 'engine-v2')).toBeUndefined();
  expect(await locationsCache.load('other', 'engine-v1')).toBeUndefined();
  expect(await pagesCache.load('book', 'small')).toEqual({ total: 9, prefix: [0, 4] });
  expect(await pagesCache.load('book', 'large')).toEqual({ total: 20, prefix: [0, 11] });
  expect(await pagesCache.load('book', 'huge')).toBeUndefined();
});

test('a damaged or empty table counts as absent', async () => {
  const device = new FakeDevice();
  const locationsCache = new LocationsCache(device.records);
  const pagesCache = new WholeBookPagesCache(device.records);
  await locationsCache.save('empty', 'v', { total: 0, locations: [] });
  // A total of 3 does not help here: page counts also need a prefix that isn't empty.
  await pagesCache.save('empty', 'v', { total: 3, prefix: [] });
  expect(await device.records.keys()).toEqual([]);

  // These saves serve to learn the two keys, whose records the loop then overwrites. An empty
  // location list is stored because only the total is tested.
  await locationsCache.save('book', 'v', { total: 1, locations: [] });
  await pagesCache.save('book', 'v', { total: 1, prefix: [0] });
  const [locationsKey, pagesKey] = await device.records.keys();
  // Each case holds the stored text, then the expected locations and page counts. In the third,
  // fractions are cut (12.9 to 12, 2.5 to 2) and the pair [3, 7] is dropped for not being a
  // triple; in the last, a string in place of a number voids the whole table.
  const cases: [string, unknown, unknown][] = [
    ['not json', undefined, undefined],
    ['{"total": 0, "locations": [], "prefix": [0]}', undefined, undefined],
    [
      '{"total": 12.9, "locations": [[3, 7], [1, 2, 3.5]], "prefix": [0, 2.5]}',
      { total: 12, locations: [{ section: 1, block: 2, offset: 3 }] },
      { total: 12, prefix: [0, 2] },
    ],
    ['{"total": 2, "locations": [[3, 7, "x"]], "prefix": ["x"]}', undefined, undefined],
  ];
  for (const [text, locations, pages] of cases) {
    // Locations load only under a matching version, so one is put in after the first brace. Text
    // without a brace stays unparsable.
    await device.records.setAll({ [locationsKey!]: text.replace('{', '{"version": "v", '), [pagesKey!]: text });
    WholeBookPagesCache.clearMemory();
    expect(await locationsCache.load('book', 'v'), text).toEqual(locations);
    expect(await pagesCache.load('book', 'v'), text).toEqual(pages);
  }
});

test('page counts serve this run even when they could not be stored', async () => {
  const device = new FakeDevice(new Faults('fail', 1));
  const cache = new WholeBookPagesCache(device.records);
  // The counts enter the memory before the write, and a failed write is swallowed, so this call
  // resolves all the same.
  await cache.save('book', 'v', { total: 5, prefix: [0] });
  expect(await cache.load('book', 'v')).toEqual({ total: 5, prefix: [0] });
});
