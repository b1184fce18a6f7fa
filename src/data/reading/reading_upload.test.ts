/*
 * Checks what an upload sends, in which order, and what the device and the service hold
 * afterwards. A test opens a store on a fake device against a service that keeps a log of its
 * requests, records some reading, flushes, and compares the PUT requests since the last look.
 * Replies can be held back, replaced or disturbed by path, and writes on the device can be made to
 * fail. The last test mixes all this at random on two devices and compares the sums.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createService } from '../../../service/create_service.ts';
import { failed } from '../../../service/replies.ts';
import { Held, late, lost, repeated, replaced, unanswered } from '../../../service/trouble.ts';
import { seededRandom } from '../../../tools/fuzz/mutate.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { atEveryStep } from '../../platform/testing/faults.ts';
import { dailyPrefix } from './reading_time.ts';
import { bookOf, openStore, range, secondDevice } from './testing/reading_in_tests.ts';

beforeEach(() => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  // Only Date is faked, and it stands still until a test moves it. Real timers go on, so whatever
  // waits for one during an upload still ends.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 7, 20) });
});
afterEach(() => void vi.useRealTimers());

const api = '/api/app/v1/reading';
const troubles = [lost, unanswered, repeated, late];

/**
 * The session is restored first, because readFor needs the user id of its scope for the key.
 */
async function open(setting: Parameters<typeof openStore>[0] = {}) {
  const opened = openStore(setting);
  await opened.session.restore();
  const { service, session, device } = opened;
  const puts = () => {
    // Of "/api/app/v1/reading/rounds/7" the part at index 5 is "rounds"; index 0 is the empty text
    // before the first slash.
    const paths = service.log.filter(({ method }) => method === 'PUT').map(({ path }) => path.split('/')[5]!);
    service.clearLog();
    return paths;
  };
  // Stands in for the tracker and replaces the book's whole map of days, so earlier days have to
  // be passed again.
  const readFor = (book: string, days: Readonly<Record<string, number>>) =>
    device.preferences.set(`${dailyPrefix(session.scope.userId!)}${book}`, JSON.stringify(days));
  return { ...opened, puts, readFor };
}

test('only what the service doesn’t have yet is sent, and nothing of imported books', async () => {
  const { store, puts, readFor } = await open();
  await store.ensureRound(bookOf('imp_1'));
  await store.recordRead('imp_1', [range(1, 1, 0, 9)], 5);
  await readFor('imp_1', { '2026-03-07': 5 });
  await store.flush();
  expect(puts()).toEqual([]);

  await store.ensureRound(bookOf('101'));
  await store.recordRead('101', [range(1, 1, 0, 9)], 5);
  await readFor('101', { '2026-03-06': 60, '2026-03-07': 5 });
  // Runs of the upload queue up behind one another: a second one finds the records no longer
  // pending and the seconds already acknowledged, so each kind goes out once.
  await Promise.all([store.flush(), store.flush()]);
  expect(puts()).toEqual(['rounds', 'metric-days', 'time-days']);
  // A new day alone is no news.
  vi.setSystemTime(new Date(2026, 2, 8));
  await store.flush();
  expect(puts()).toEqual([]);
  expect(await store.listMetricDays()).toHaveLength(2);

  // Time is compared day by day with what was acknowledged: 10 is more than 5 and is sent, 60
  // isn't more than 60 and stays. The round hasn't changed, so no other kind goes.
  await readFor('101', { '2026-03-06': 60, '2026-03-07': 10 });
  await store.flush();
  expect(puts()).toEqual(['time-days']);
});

test('what is read while a round is on its way goes out with the next upload', async () => {
  const { store, service, puts } = await open();
  const { id } = await store.ensureRound(bookOf('101'));
  const held = new Held();
  service.disturb(`${api}/rounds/${id}`, held.trouble);
  const flush = store.flush();
  await held.arrived;
  // Raises the round's revision after its snapshot has left. The reply therefore doesn't clear the
  // pending mark, while the metric day, read from the records only after that reply, still goes
  // out in the same run.
  await store.recordRead('101', [range(1, 1, 0, 9)], 5);
  held.release();
  await flush;
  expect((await store.listRounds())[0]!.pending).toBe(false);
  expect(puts()).toEqual(['rounds', 'metric-days', 'rounds']);
});

test('what the service knew of a day before it was read on takes nothing back', async () => {
  const { store, service } = await open();
  await store.ensureRound(bookOf('101'));
  await store.recordRead('101', [range(1, 1, 0, 9)], 5);
  await store.flush();
  const held = new Held();
  service.disturb(`${api}/metric-days`, held.trouble);
  const listed = store.listRounds();
  await held.arrived;
  // The device now stands at 10 seconds, while the held listing is about to bring the 5 from
  // before.
  await store.recordRead('101', [range(1, 1, 0, 9)], 5);
  await store.flush();
  held.release();
  await listed;
  expect((await store.listMetricDays()).map(({ activeSeconds }) => activeSeconds)).toEqual([10]);
});

test('many metric days go in batches; a conflict counts as accepted', async () => {
  const { store, service, session, device, puts } = await open();
  const day = { round_id: 'r', device_id: 'd', book_key: '101', server_book_id: '101', pending: true };
  // 450 days make batches of 200, 200 and 50. They have no round on the device, so nothing but
  // metric days is sent.
  const days = Array.from({ length: 450 }, (_, i) => ({ ...day, day: `day ${i}` }));
  await device.preferences.set(`vuna.reading.metric.v1.${session.scope.userId}`, JSON.stringify(days));
  // A gateway has decided nothing.
  const replies = [() => new Response('<html>', { status: 409 }), () => failed(409, 40901, '记录已更新')];
  for (const reply of replies) service.disturb(`${api}/metric-days`, replaced(reply));
  // The unreadable 409 ends the first run with no batch accepted. The second run starts over with
  // all three, and the readable 409 to its first batch counts as success.
  await expect(store.flush()).rejects.toThrow('服务响应异常');
  puts();
  await store.flush();
  expect(puts()).toEqual(['metric-days', 'metric-days', 'metric-days']);
  await store.flush();
  expect(puts()).toEqual([]);
});

test('a round that the service refuses holds up nothing for long, and goes again when it changes', async () => {
  const { store, puts, readFor } = await open();
  await store.ensureRound(bookOf('999'));
  await store.recordRead('999', [range(1, 1, 0, 9)], 5);
  await readFor('999', { '2026-03-07': 5 });
  await expect(store.flush()).rejects.toMatchObject({ status: 404 });
  await store.ensureRound(bookOf('101'));
  await store.recordRead('101', [range(1, 1, 0, 9)], 5);
  await readFor('101', { '2026-03-07': 5 });
  puts();
  // The refused round is still pending, but at the revision that was refused, so it is passed
  // over, and its metric day and time with it. Otherwise its 404 would end this run too.
  await store.flush();
  expect(puts()).toEqual(['rounds', 'metric-days', 'time-days']);
  // More reading raises the revision, which makes the round worth another try.
  await store.recordRead('999', [range(1, 2, 0, 9)], 5);
  await expect(store.flush()).rejects.toMatchObject({ status: 404 });
});

test('without the service the device’s own rounds are shown, and that others may be missing', async () => {
  const { store, service } = await open();
  await store.ensureRound(bookOf('101'));
  await store.ensureRound(bookOf('imp_1'));
  service.disturb(
    `${api}/rounds`,
    replaced(() => new Response('<html>')),
  );
  expect([(await store.listRounds()).length, store.cloudSyncFailed]).toEqual([2, true]);
  // The disturbance served one request only, so this listing succeeds and clears the flag.
  expect([(await store.listRounds({ bookKey: '101' })).length, store.cloudSyncFailed]).toEqual([1, false]);
  service.clearLog();
  await store.listRounds({ bookKey: 'imp_1' });
  expect(service.log).toEqual([]);
});

test.each(['fail', 'stop'] as const)(
  'a write that should %s during an upload neither loses nor doubles anything',
  async (kind) => {
    const before = await open();
    await before.store.ensureRound(bookOf('101'));
    await before.store.recordRead('101', [range(1, 1, 0, 100)], 5);
    await before.readFor('101', { '2026-03-07': 5 });
    const { preferences, records, secrets } = before.device.stored;
    await atEveryStep(kind, async (faults) => {
      // The maps are copied so that each run starts from the same unsent state. The service is
      // shared, so later runs also send what it has already accepted.
      const device = new FakeDevice(faults, { preferences: new Map(preferences), records: new Map(records), secrets });
      await (await open({ device, service: before.service })).store.flush().catch(() => {});
      const { store, puts } = await open({ device: device.restart(), service: before.service });
      await store.flush();
      puts();
      await store.flush();
      expect(puts()).toEqual([]);
      const other = await open({ device: secondDevice(device), service: before.service });
      // Sent twice, the one reading must still count once: 100 characters and 5 seconds, not 200
      // and 10.
      expect(
        (await other.store.listRounds()).map(({ readChars, activeSeconds }) => [readChars, activeSeconds]),
      ).toEqual([[100, 5]]);
      expect(await other.store.readingSecondsByBookDay()).toEqual(new Map([['101', new Map([['2026-03-07', 5]])]]));
    });
  },
);

test.each(Array.from({ length: 12 }, (_, i) => i + 1))(
  'two devices of an account add up to the same, whatever the connection does (%i)',
  async (seed) => {
    // The seed fixes the whole course of steps, so a failing number can be run again.
    const random = seededRandom(seed);
    const service = createService();
    const first = await open({ service });
    const devices = [first, await open({ service, device: secondDevice(first.device) })];
    const expected = { seconds: 0, chars: 0, lookups: 0, time: 0 };
    const clocks = new Map<string, Record<string, number>>();

    for (let step = 0; step < 60; step++) {
      const path = [`${api}/metric-days`, `${api}/time-days`, `${api}/rounds`][random(3)]!;
      if (random(2) === 0) service.disturb(path, troubles[random(4)]!);
      // In about one of fifteen steps the clock jumps by a day, and one jump in three goes
      // backwards.
      if (random(15) === 0) vi.setSystemTime(Date.now() + [1, 1, -1][random(3)]! * 86_400_000);
      const index = random(2);
      // A restart keeps what is stored and drops what the old store held in memory.
      if (random(12) === 0) devices[index] = await open({ service, device: devices[index]!.device.restart() });
      const { store, readFor } = devices[index]!;
      const book = ['101', '102'][random(2)]!;
      const { id } = await store.ensureRound(bookOf(book));
      if (random(3) === 0) service.disturb(`${api}/rounds/${id}`, troubles[random(4)]!);
      switch (random(5)) {
        case 0:
          await store.startReread(bookOf(book));
          break;
        case 1:
          await store.recordTranslation(book, [range(1, 1, 0, 5)], 'word');
          expected.lookups++;
          break;
        case 2:
          // Not awaited, so that the upload overlaps with the steps that follow; its failure is
          // expected here.
          void store.flush().catch(() => {});
          break;
        default: {
          // New text each time, so that its length adds up.
          await store.recordRead(book, [range(2 + step, 1, 0, 10)], 5);
          const day = new Date().toISOString().slice(0, 10);
          const clock = clocks.get(`${index} ${book}`) ?? {};
          // Kept by device and book, because readFor needs the full map: two reads on one day
          // store 5, then 10.
          clocks.set(`${index} ${book}`, { ...clock, [day]: (clock[day] ?? 0) + 5 });
          await readFor(book, clocks.get(`${index} ${book}`)!);
          expected.seconds += 5;
          expected.chars += 10;
          expected.time += 5;
        }
      }
    }

    service.calm();
    // The first devices to ask can't know yet what the last one has to tell.
    for (const { store } of [...devices, ...devices]) await store.listRounds();
    const totals = await Promise.all(
      devices.map(async ({ store }) => {
        const [rounds, days, times] = [
          await store.listRounds(),
          await store.listMetricDays(),
          await store.readingSecondsByBookDay(),
        ];
        const sum = (numbers: readonly number[]) => numbers.reduce((all, number) => all + number, 0);
        // A later entry replaces an earlier one with the same key, which leaves the last listed
        // day of each round and device. Its seconds include the round's earlier days: 5 on one day
        // and 5 on the next are listed as 5 and 10, and adding both would give 15.
        const latest = new Map(days.map((day) => [`${day.roundId} ${day.deviceId}`, day]));
        expect(sum([...latest.values()].map(({ activeSeconds }) => activeSeconds))).toBe(expected.seconds);
        return {
          seconds: sum(rounds.map(({ activeSeconds }) => activeSeconds)),
          chars: sum(rounds.map(({ readChars }) => readChars)),
          lookups: sum(rounds.map(({ wordLookups }) => wordLookups)),
          time: sum([...times.values()].flatMap((ofBook) => [...ofBook.values()])),
        };
      }),
    );
    // Both devices must agree with the tally, not just with each other, or a loss common to both
    // would pass.
    expect(totals).toEqual([expected, expected]);
  },
);
