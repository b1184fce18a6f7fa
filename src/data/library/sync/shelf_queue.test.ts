/*
 * Checks what reaches the service, and how often, when shelf changes, positions and finished marks
 * meet lost replies, refusals, failing writes and restarts. A test opens a library on a
 * FakeDevice, puts trouble on a path of the service, edits, and compares knownTo, the request log
 * or the recorded keys with what was asked for. Queues that would be tedious to build by edits are
 * written straight into the stored preferences, after one library is disposed and before the next
 * opens on the restarted device. Trouble has to be in place before the request that should meet
 * it.
 */
import { expect, test, vi } from 'vitest';
import { createService } from '../../../../service/create_service.ts';
import { Held, lost, type Trouble, unanswered } from '../../../../service/trouble.ts';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { atEveryStep } from '../../../platform/testing/faults.ts';
import { bookToImport, copyOf, knownTo, openServiceLibrary } from '../testing/library_in_tests.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

const opsPath = '/api/app/v1/shelf/ops';
const groupsPath = '/api/app/v1/shelf/groups';
const progressPath = '/api/app/v1/progress';
const finishedPath = '/api/app/v1/progress/finished';

test.each(['fail', 'stop'] as const)('offline edits reach the service once, should a write %s', async (kind) => {
  await atEveryStep(kind, async (faults) => {
    const service = createService();
    const device = new FakeDevice();
    const offline = await openServiceLibrary(service, device);
    await offline.sync();
    // Keeps the edits below from getting through, so that they are still stored on the device when
    // the first library is disposed.
    for (const path of [opsPath, groupsPath, progressPath, finishedPath]) service.disturb(path, lost, 20);
    for (const id of ['101', '102']) await offline.addToShelf(id);
    await offline.moveToGroup('srv_101', (await offline.createGroup('Novels')).id);
    await offline.pin('srv_102');
    // The service is to hold this as a percentage with two decimals: 0.123456 becomes 12.35.
    await offline.updateProgress('srv_101', '/6/4', 0.123456);
    await offline.markFinished('srv_102', true);
    offline.dispose();

    service.calm();
    // The faults strike only this copy; the device that took the edits writes undisturbed, so each
    // round starts from the same complete queue.
    const faulty = copyOf(device, faults);
    const library = await openServiceLibrary(service, faulty);
    await library.sync();
    library.dispose();
    const next = await openServiceLibrary(service, faulty.restart());
    // Sync is tried only after the flush has succeeded, and both must succeed in the same pass.
    // The loop has no limit of its own.
    while (!(await next.flushReadingProgress()) || !(await next.sync())) continue;
    expect(knownTo(service)).toEqual({
      groups: ['Novels'],
      books: ['101 Novels false', '102  true'],
      progress: expect.arrayContaining(['101 /6/4 12.35 false', '102  0 true']),
    });
    next.dispose();
  });
});

test('a long queue goes out in slices; a withdrawn book is taken off the shelf and holds nothing up', async () => {
  const service = createService();
  const device = new FakeDevice();
  const library = await openServiceLibrary(service, device);
  const owner = library.ownerId!;
  await library.sync();
  library.dispose();
  // The slices hold 1000, 1000 and 500 changes. Change 2400 falls into the third, which is refused
  // as a whole and then sent again one by one: 3 + 500 requests.
  const ops = Array.from({ length: 2500 }, (_, i) => ({ op: i % 2 ? 'pin' : 'add', book_ids: ['101'] }));
  ops[2400] = { op: 'add', book_ids: ['999'] };
  await device.preferences.set(`vuna.shelf.pending.v2.${owner}`, JSON.stringify({ idempotency_key: 'k', ops }));
  service.clearLog();

  const next = await openServiceLibrary(service, device.restart());
  expect(await next.sync()).toBe(true);
  const sent = service.log.filter(({ path }) => path === opsPath);
  // Two slices, one refused, and each change of that one alone.
  expect(sent).toHaveLength(3 + 500);
  expect(next.byBookId('101')?.pinnedAt).toBeDefined();

  await next.addToShelf('998');
  // An entry that was gone would give undefined and fail here: the refused book leaves the shelf
  // but can still be found.
  expect(next.byBookId('998')?.onShelf).toBe(false);
  next.dispose();
});

test('a key never goes out with other changes, though a refused batch loses its group and then a reply', async () => {
  const service = createService();
  const device = new FakeDevice();
  const library = await openServiceLibrary(service, device);
  await library.addToShelf('101');
  const owner = library.ownerId!;
  library.dispose();
  // The unknown book has the batch split. The move then goes alone, is refused for its group and
  // gives up its key, so the pin must go out under a new one.
  const ops = [
    { op: 'add', book_ids: ['999'] },
    { op: 'move', book_ids: ['101'], group_id: '404' },
    { op: 'pin', book_ids: ['101'] },
  ];
  await device.preferences.set(`vuna.shelf.pending.v2.${owner}`, JSON.stringify({ ops }));
  // The batch, its first change and its second are refused; the reply to whatever comes next is lost.
  service.disturb(opsPath, (answer) => answer(), 3);
  service.disturb(opsPath, unanswered);

  const next = await openServiceLibrary(service, device.restart());
  // The lost reply ends the first run with its batch and key kept; the second run sends the same
  // batch again and empties the queue.
  expect([await next.sync(), await next.sync()]).toEqual([false, true]);
  expect(knownTo(service).books).toEqual(['101  true']);
  next.dispose();
});

test('changes whose reply was lost come again under their key, also after a restart', async () => {
  const service = createService();
  const device = new FakeDevice();
  const library = await openServiceLibrary(service, device);
  await library.sync();
  const keys: (string | null)[] = [];
  const noteKey: Trouble = (answer, request) => {
    keys.push(request.headers.get('Idempotency-Key'));
    return unanswered(answer, request);
  };
  let asItWasSent = device;
  service.disturb(opsPath, (answer, request) => {
    // Copied before the service answers, so the copy shows whether the key was stored ahead of the
    // request.
    asItWasSent = copyOf(device);
    return noteKey(answer, request);
  });
  service.disturb(opsPath, noteKey, 2);
  await library.addToShelf('101');
  await library.sync();
  library.dispose();
  const next = await openServiceLibrary(service, asItWasSent);
  await next.sync();
  next.dispose();
  expect(keys).toEqual([keys[0], keys[0], keys[0]]);
  // Three missing keys would also equal each other, so the first must have at least one character.
  expect(keys[0]).toMatch(/./);
});

test('a change made while the shelf is fetched goes out in the same run', async () => {
  const service = createService();
  const library = await openServiceLibrary(service);
  // Finishes the opening run, so that the held request belongs to the run started below.
  await library.sync();
  const held = new Held();
  service.disturb('/api/app/v1/shelf', held.trouble);
  const run = library.sync();
  await held.arrived;
  const change = library.addToShelf('101');
  await vi.waitFor(() => expect(library.byBookId('101')).toBeDefined());
  held.release();
  await change;
  // The array is filled from left to right, so the service is read only after the run has ended.
  expect([await run, knownTo(service).books]).toEqual([true, ['101  false']]);
  library.dispose();
});

test('a finished mark that changes while it is sent is sent again; an unknown book holds up no other', async () => {
  const service = createService();
  const library = await openServiceLibrary(service);
  const held = new Held();
  service.disturb(finishedPath, held.trouble);
  const first = library.markFinished('srv_101', true);
  await held.arrived;
  // Made while the first mark is on its way: its confirmation must not clear the newer mark, which
  // goes out next.
  const second = library.markFinished('srv_101', false);
  held.release();
  await Promise.all([first, second]);
  expect(knownTo(service).progress).toEqual(['101  0 false']);

  // The refusal is remembered for this book and this time of marking, so the search for the next
  // mark passes over it and reaches 102.
  await library.markFinished('srv_999', true);
  await library.markFinished('srv_102', true);
  expect(knownTo(service).progress).toContain('102  0 true');
  library.dispose();
});

test('each account has its own view of the same imported books', async () => {
  const service = createService();
  const device = new FakeDevice();
  const library = await openServiceLibrary(service, device);
  const { id } = await library.importFile(await bookToImport('Emma'));
  await library.updateProgress(id, '/6/4', 0.5);
  await library.addToShelf('101');
  const first = library.ownerId!;

  const change = library.createGroup('Novels');
  // The group request is already under way and not yet awaited when its account disappears.
  service.accounts.revoke(first);
  await expect(change).rejects.toMatchObject({ code: 40101 });
  await vi.waitFor(() => expect(library.isRestored).toBe(true));
  expect(library.ownerId).not.toBe(first);
  // The imported book is still listed, but the position belonged to the first account and starts
  // again from nothing.
  expect(library.byId(id)).toMatchObject({ cfi: '', fraction: 0 });
  expect(library.byBookId('101')).toBeUndefined();
  expect(library.groups).toEqual([]);
  library.dispose();
});
