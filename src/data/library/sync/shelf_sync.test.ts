/*
 * Checks that the shelf on a device and the one on the service come together whatever happens
 * between them. Two tests fix one awkward moment each: a rename during a fetch, and a first start
 * without a network. The seeded test lets two devices of one account edit at random under random
 * trouble and restarts, while each TestDevice keeps a plain record of what was asked for. Once the
 * service is calm, both shelves must equal each other and the two records joined. That works only
 * because the devices edit separate books and groups, apart from the shared group Both.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createService } from '../../../../service/create_service.ts';
import { Held, late, lost, repeated, unanswered } from '../../../../service/trouble.ts';
import { seededRandom } from '../../../../tools/fuzz/mutate.ts';
import { networkReturns } from '../../../platform/app_lifecycle.ts';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { ServiceConnection } from '../../testing/service_connection.ts';
import type { LibraryController } from '../library_controller.ts';
import { deviceOfSameAccount, openLibraryOn, openServiceLibrary } from '../testing/library_in_tests.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});
afterEach(() => vi.useRealTimers());

const shelfPaths = ['/api/app/v1/shelf/ops', '/api/app/v1/shelf/groups', '/api/app/v1/shelf'];

/** The shelf by names: ids differ before and after the service has seen a group. */
function shelfOf(library: LibraryController) {
  // Groups are listed by id, so two groups of one name appear twice and fail the comparison with
  // the expected set of names.
  const names = new Map(library.groups.map(({ id, name }) => [id, name]));
  const books = library.books.filter(({ onShelf, imported }) => onShelf && !imported);
  // A book reads as id, group and pin, such as "101 A1 pinned"; without group and pin it is "101 -
  // " with the space at the end.
  return {
    groups: [...names.values()].sort(),
    books: books
      .map((book) => `${book.bookId} ${names.get(book.groupId ?? '') ?? '-'} ${book.pinnedAt ? 'pinned' : ''}`)
      .sort(),
  };
}

test('a group that is renamed while the shelf is fetched never has its old name back', async () => {
  const service = createService();
  const library = await openServiceLibrary(service);
  await library.createGroup('Old');
  await library.sync();
  const held = new Held();
  service.disturb('/api/app/v1/shelf', held.trouble);
  const syncing = library.sync();
  await held.arrived;
  await library.renameGroup(library.groups[0]!.id, 'New');
  const names = new Set<string>();
  // Added after the rename, so an old name seen here could only have come back with the fetched
  // shelf.
  library.addListener(() => names.add(library.groups[0]!.name));
  held.release();
  expect(await syncing).toBe(true);
  expect([...names]).toEqual(['New']);
  library.dispose();
});

test('a device whose first guest could not be made has its library once there is a network', async () => {
  const connection = new ServiceConnection({ readerBootstrap: false });
  connection.service.disturb('/api/app/v1/auth/guest', lost);
  await connection.session.warmup();
  // Not awaited yet, since it ends only when the library is restored. It runs as far as that wait
  // at once, so the library is bound before the network returns.
  const opening = openLibraryOn(connection, false);
  networkReturns.emit();
  (await opening).dispose();
}, 5000);

interface TestDevice {
  readonly name: string;
  readonly books: readonly string[];
  device: FakeDevice;
  library: LibraryController;
  /** What the reader has asked for, by the name of the group; only this device edits these books and groups. */
  readonly wanted: Map<string, { shelf: boolean; pinned: boolean; group: string }>;
  /** As a screen remembers them, perhaps from before the service knew the group. */
  readonly groupIds: Map<string, string>;
  /**
   * Counts creations and renames together, so that names such as A1 and A2 are never used twice on
   * a device.
   */
  made: number;
}

/**
 * Makes one random edit in the library and the same one in the record. Every random number is
 * drawn before the first await, so the sequence for a seed doesn't depend on how fast replies
 * come.
 */
async function editSomething(own: TestDevice, random: (below: number) => number): Promise<void> {
  const { library, wanted, groupIds } = own;
  const book = own.books[random(own.books.length)]!;
  const state = wanted.get(book) ?? { shelf: false, pinned: false, group: '-' };
  // Undefined as long as the device has no group; a move then takes the book out of its group, and
  // renaming or deleting does nothing.
  const group = [...groupIds.keys()][random(groupIds.size)];
  const put = (change: Partial<typeof state>) => wanted.set(book, { ...state, ...change });
  switch (random(7)) {
    case 0:
      // Taking a book off the shelf also clears its pin and group, so a book that is added again
      // starts without them.
      put({ shelf: !state.shelf, pinned: false, group: '-' });
      await (state.shelf ? library.removeFromShelf(`srv_${book}`) : library.addToShelf(book));
      break;
    case 1:
      if (!state.shelf) break;
      put({ pinned: !state.pinned });
      await (state.pinned ? library.unpin(`srv_${book}`) : library.pin(`srv_${book}`));
      break;
    case 2:
    case 3:
      if (!state.shelf) break;
      put({ group: group ?? '-' });
      await library.moveToGroup(`srv_${book}`, group && groupIds.get(group));
      break;
    case 4: {
      // Both devices may create this name, even repeatedly, and it must end as one group. It is
      // never renamed or deleted, as the other device may have books in it.
      const name = random(4) === 0 ? 'Both' : `${own.name}${++own.made}`;
      groupIds.set(name, (await library.createGroup(name)).id);
      break;
    }
    case 5: {
      if (!group || group === 'Both') break;
      const name = `${own.name}${++own.made}`;
      const id = groupIds.get(group)!;
      groupIds.delete(group);
      groupIds.set(name, id);
      // Only the record needs this: in the library the books follow the group by its id.
      for (const other of wanted.values()) if (other.group === group) other.group = name;
      await library.renameGroup(id, name);
      break;
    }
    default: {
      if (!group || group === 'Both') break;
      const id = groupIds.get(group)!;
      groupIds.delete(group);
      for (const other of wanted.values()) if (other.group === group) other.group = '-';
      await library.deleteGroup(id);
    }
  }
}

test.each(Array.from({ length: 12 }, (_, i) => i + 1))(
  'two devices agree in the end and keep what each of them did, whatever the connection does (%i)',
  async (seed) => {
    const random = seededRandom(seed);
    const service = createService();
    const open = async (name: string, books: string[], device: FakeDevice): Promise<TestDevice> => ({
      ...{ name, books, device, wanted: new Map(), groupIds: new Map(), made: 0 },
      library: await openServiceLibrary(service, device),
    });
    const first = await open('A', ['101', '102', '103'], new FakeDevice());
    // Opened second, because it copies the session that the first device has stored by then.
    const second = await open('B', ['104', '105', '106'], deviceOfSameAccount(first.device));
    const both = [first, second];

    for (let step = 0; step < 40; step++) {
      const trouble = [lost, unanswered, repeated, late][random(4)]!;
      if (random(2) === 0) service.disturb(shelfPaths[random(3)]!, trouble, 1 + random(2));
      if (random(8) === 0) {
        const restarted = both[random(2)]!;
        restarted.library.dispose();
        restarted.device = restarted.device.restart();
        restarted.library = await openServiceLibrary(service, restarted.device);
        const { library, groupIds } = restarted;
        // After a restart the ids come from the library again; a name it doesn't list keeps the id
        // remembered before.
        for (const { id, name } of library.groups) if (groupIds.has(name)) groupIds.set(name, id);
      }
      await Promise.all(both.map((device) => random(4) > 0 && editSomething(device, random)));
    }

    service.calm();
    // A run that the trouble has met may still be under way.
    for (const { library } of both) await library.sync();
    // The second round lets the first device fetch what the other one sent after it.
    for (const { library } of [...both, ...both]) expect(await library.sync()).toBe(true);
    const shelves = both.map(({ library }) => shelfOf(library));
    expect(shelves[0]).toEqual(shelves[1]);
    const wanted = both.flatMap((device) => [...device.wanted]).filter(([, { shelf }]) => shelf);
    expect(shelves[0]).toEqual({
      groups: [...new Set(both.flatMap(({ groupIds }) => [...groupIds.keys()]))].sort(),
      books: wanted.map(([id, { group, pinned }]) => `${id} ${group} ${pinned ? 'pinned' : ''}`).sort(),
    });
    for (const { library } of both) library.dispose();
  },
);
