/*
 * Drives a whole library on a fake device, then restarts the device and opens the library again to
 * see what was really stored. Most tests begin with a copy of one prepared device and make writes
 * fail or stop at chosen moments. They compare a short picture of groups and books before and
 * after, and check the book files against the library found. The rest cover cached tables, the
 * user guide, older stored forms, a damaged list and the rules for groups.
 */
import { expect, test, vi } from 'vitest';
import { LocationsCache } from '../../engine/reader/caches/locations_cache.ts';
import { stableHash } from '../../engine/reader/caches/stable_hash.ts';
import { WholeBookPagesCache } from '../../engine/reader/caches/whole_book_pages_cache.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { atEveryStep, type FaultKind } from '../../platform/testing/faults.ts';
import type { LibraryController } from './library_controller.ts';
import { bookToImport, copyOf, expectSoundFiles, guideOf, openLocalLibrary } from './testing/library_in_tests.ts';
import { userGuideId } from './user_guide/bundled_user_guide.ts';

// The faults of these tests fill the log.
vi.spyOn(console, 'debug').mockImplementation(() => {});

/** What the reader sees of it, without times and new ids. */
function pictureOf(library: LibraryController) {
  // New ids differ from run to run, so a book's group is given by its name.
  const names = new Map(library.groups.map(({ id, name }) => [id, name]));
  // In the settled library Emma reads "Emma|Austen|/6/4|0.5"; a book without a group has nothing
  // between the first two bars.
  const books = library.books.map(({ title, groupId, cfi, fraction }) =>
    [title, names.get(groupId ?? '') ?? '', cfi, fraction].join('|'),
  );
  return { groups: [...names.values()], books };
}

async function settledDevice(): Promise<FakeDevice> {
  const device = new FakeDevice();
  const library = await openLocalLibrary(device);
  const { id } = await library.importFile(await bookToImport('Emma'));
  await library.importFile(await bookToImport('Persuasion'));
  const { id: group } = await library.createGroup('Austen');
  await library.moveToGroup(id, group);
  await library.updateProgress(id, '/6/4', 0.5);
  library.dispose();
  return device;
}

/**
 * Prepared once and shared by the tests, so they must work on `copyOf(await settled)` and leave
 * this device as it is.
 */
const settled = settledDevice();
const emma = (library: LibraryController) => library.books.find(({ title }) => title === 'Emma')!.id;
const austen = (library: LibraryController) => library.groups.find(({ name }) => name === 'Austen')!.id;

/**
 * The keys become test names and are also used to look the edit up again. Each edit must alter
 * what `pictureOf` shows, or the first expectation of the test below fails.
 */
const edits: Readonly<Record<string, (library: LibraryController) => Promise<unknown>>> = {
  import: async (library) => library.importFile(await bookToImport('Sanditon')),
  removal: (library) => library.removeFromShelf(emma(library)),
  'removal of the guide': (library) => library.removeFromShelf(userGuideId),
  'a new group': (library) => library.createGroup('Novels'),
  'a new name for a group': (library) => library.renameGroup(austen(library), 'Jane'),
  'the end of a group': (library) => library.deleteGroup(austen(library)),
  'a move': (library) => library.moveToGroup(emma(library), undefined),
  'a position': (library) => library.updateProgress(emma(library), '/6/8', 0.7),
};

test.each(Object.keys(edits).flatMap((name) => (['fail', 'stop'] as const).map((kind) => [name, kind] as const)))(
  '%s leaves the old library or the new one, whichever write should %s',
  async (name, kind: FaultKind) => {
    // The first edit does nothing and gives the old picture, the second gives the new one. Both
    // are read after a restart, so they show what was stored and not just what was in memory.
    const [before, after] = await Promise.all(
      [async () => {}, edits[name]!].map(async (edit) => {
        const device = copyOf(await settled);
        const library = await openLocalLibrary(device);
        await edit(library);
        library.dispose();
        return pictureOf(await openLocalLibrary(device.restart()));
      }),
    );
    // If both pictures were equal, the comparisons below would pass whatever the library did.
    expect(after).not.toEqual(before);

    await atEveryStep(kind, async (faults) => {
      const device = copyOf(await settled, faults);
      const library = await openLocalLibrary(device);
      // A refused edit is an expected outcome here: it becomes false, and the library must then
      // still show the old picture.
      const done = await edits[name]!(library).then(
        () => true,
        () => false,
      );
      // What the reader sees now is what the edit said of itself.
      expect(pictureOf(library)).toEqual(done ? after : before);
      // A refused write is made up for by the next run.
      if (kind === 'fail') expect(await library.sync()).toBe(true);
      library.dispose();

      const next = device.restart();
      const found = await openLocalLibrary(next);
      const picture = pictureOf(found);
      // After a failed write the library has caught up through `sync`, so the stored picture must
      // match what the edit reported. After a stop the edit's answer can't settle it: either
      // picture will do, but no mixture of the two.
      if (kind === 'fail') expect(picture).toEqual(done ? after : before);
      else expect([before, after]).toContainEqual(picture);
      await expectSoundFiles(found, next);
      found.dispose();
    });
  },
);

test.each(['removal', 'removal of the guide', 'import'])(
  '%s costs no book its file, whichever writes are refused while others go on beside it',
  async (name) => {
    // The bits of `refused` choose the writes to refuse. With 5, binary 101, the first and third
    // fail and the second passes; the 32 values cover every combination for the first five writes.
    for (let refused = 0; refused < 32; refused++) {
      const device = copyOf(await settled);
      const library: LibraryController = await openLocalLibrary(device, {
        // The group is created from within the library's own call for room, so another edit lands
        // in the middle of the one under test. It uses `library`, which is set only once opening
        // has finished; the refusals below start after that.
        makeRoom: async () => void (await library.createGroup('Novels').catch(() => {})),
      });
      // Taken before the spy replaces it. Looking it up again inside the mock would find the mock
      // and call it without end; `call` gives the method its object back.
      const { setAll } = device.preferences;
      let writes = 0;
      const set = vi.spyOn(device.preferences, 'setAll').mockImplementation(async (changes) => {
        // Refused writes count too, so every attempt moves on to the next bit.
        if (refused & (1 << writes++)) throw new Error('full');
        await setAll.call(device.preferences, changes);
      });
      // Whether the edit succeeds doesn't matter here, only that memory and storage agree in the
      // end.
      await edits[name]!(library).catch(() => {});
      // From here writes pass again, so `sync` can store whatever is still owed.
      set.mockRestore();
      await library.sync();
      const picture = pictureOf(library);
      library.dispose();
      const next = device.restart();
      const found = await openLocalLibrary(next);
      expect(pictureOf(found)).toEqual(picture);
      await expectSoundFiles(found, next);
      found.dispose();
    }
  },
);

test.each(['fail', 'stop'] as const)(
  'the guide comes at the first or second start, should a write %s',
  async (kind) => {
    await atEveryStep(kind, async (faults) => {
      const device = new FakeDevice(faults);
      (await openLocalLibrary(device)).dispose();
      const next = device.restart();
      const library = await openLocalLibrary(next);
      // The whole list is compared, so a first start that got halfway must not leave the guide on
      // the shelf twice.
      expect(library.books.map(({ id }) => id)).toEqual([userGuideId]);
      await expectSoundFiles(library, next);
      library.dispose();
    });
  },
);

const table = { total: 1, locations: [] };
const pages = { total: 3, prefix: [0] };

/**
 * Uses the same keys, 'v' and 'small', as `tablesOf`; with others, the tables would seem gone when
 * they were merely not found.
 */
async function saveTables({ records }: FakeDevice, id: string): Promise<void> {
  await new LocationsCache(records).save(id, 'v', table);
  await new WholeBookPagesCache(records).save(id, 'small', pages);
}

function tablesOf({ records }: FakeDevice, id: string): Promise<unknown[]> {
  return Promise.all([new LocationsCache(records).load(id, 'v'), new WholeBookPagesCache(records).load(id, 'small')]);
}

test('a book takes its locations and page counts along when it goes', async () => {
  const device = copyOf(await settled);
  const library = await openLocalLibrary(device);
  // Every book gets tables, so the one that stays can show that a removal clears only its own.
  for (const { id } of library.books) await saveTables(device, id);
  for (const id of [emma(library), userGuideId]) {
    await library.removeFromShelf(id);
    expect(await tablesOf(device, id)).toEqual([undefined, undefined]);
  }
  expect(await tablesOf(device, library.books[0]!.id)).toEqual([table, pages]);
  library.dispose();
});

test('tables of earlier versions leave the preferences; page counts of books that are still there stay good', async () => {
  const device = copyOf(await settled);
  // Three old keys: locations, page counts of a book on the shelf and page counts of a book that
  // isn't there. All three must go, but only the second has its content carried over to the
  // records.
  await device.preferences.setAll({
    reader_locations_old_1: '{}',
    [`reader_pages_${userGuideId}_${stableHash('small')}`]: JSON.stringify(pages),
    [`reader_pages_imp_gone_${stableHash('small')}`]: JSON.stringify(pages),
  });
  (await openLocalLibrary(device)).dispose();
  expect(device.preferences.keys().filter((key) => key.startsWith('reader_'))).toEqual([]);
  expect(await tablesOf(device, userGuideId)).toEqual([undefined, pages]);
  expect(await tablesOf(device, 'imp_gone')).toEqual([undefined, undefined]);
});

test('the guide follows the app, keeps its place, and comes back only when asked', async () => {
  const device = new FakeDevice();
  let library = await openLocalLibrary(device);
  await library.updateProgress(userGuideId, '/6/2', 0.3);
  // Saved so that their absence after the guide's update means something: they were measured on
  // the old text, while the position of 0.3 is kept.
  await saveTables(device, userGuideId);
  library.dispose();

  const updated = device.restart();
  library = await openLocalLibrary(updated, { guide: guideOf('How to read better') });
  const coverUrl = 'local:books/vuna-user-guide-cover.png';
  expect(library.byId(userGuideId)).toMatchObject({ fraction: 0.3, author: 'Vuna', coverUrl });
  expect(await tablesOf(updated, userGuideId)).toEqual([undefined, undefined]);
  await expectSoundFiles(library, updated);

  await library.removeFromShelf(userGuideId);
  library.dispose();
  const without = updated.restart();
  library = await openLocalLibrary(without);
  // An ordinary start must respect the removal; only `ensureUserGuide` brings the guide back, and
  // then at fraction 0, not at the old 0.3.
  expect(library.books).toEqual([]);
  await expectSoundFiles(library, without);
  expect(await library.ensureUserGuide()).toMatchObject({ id: userGuideId, fraction: 0 });
  await expectSoundFiles(library, without);
  library.dispose();
});

test('a start with the same guide doesn’t load it, unless its file is gone', async () => {
  const device = copyOf(await settled);
  const guide = guideOf('How to read');
  // These spies still call the real methods, so the second opening can load the guide once its
  // file has been removed.
  const loads = [vi.spyOn(guide, 'book'), vi.spyOn(guide, 'cover')];
  (await openLocalLibrary(device, { guide })).dispose();
  for (const load of loads) expect(load).not.toHaveBeenCalled();

  await device.files.remove('documents', 'books/vuna-user-guide.epub');
  const next = device.restart();
  const library = await openLocalLibrary(next, { guide });
  await expectSoundFiles(library, next);
  library.dispose();
});

test('a position writes its own book alone, once the older record of all books is divided', async () => {
  const device = copyOf(await settled);
  const first = await openLocalLibrary(device);
  const [id, older] = [emma(first), `vuna.import.reading.v1.${first.ownerId}`];
  first.dispose();
  // The prefix matches both forms: the older single record under `older` itself and the records of
  // single books under `older`, a dot and the id.
  const ofBooks = () => [...device.stored.preferences.keys()].filter((key) => key.startsWith(older));
  // `ofBooks` returns a fresh array, so deleting keys during the loop skips none.
  for (const key of ofBooks()) device.stored.preferences.delete(key);
  const places = { [id]: { cfi: '/6/4', fraction: 0.5 }, [userGuideId]: { cfi: '/6/2', fraction: 0.1 } };
  device.stored.preferences.set(older, JSON.stringify(places));

  const next = device.restart();
  const library = await openLocalLibrary(next);
  // This first update comes before the spy, so writes made while the old record is being divided
  // don't count below.
  await library.updateProgress(id, '/6/6', 0.6);
  const writes = vi.spyOn(next.preferences, 'setAll');
  await library.updateProgress(id, '/6/8', 0.7);
  expect(writes.mock.calls.map(([changes]) => Object.keys(changes))).toEqual([[`${older}.${id}`]]);
  library.dispose();

  const last = await openLocalLibrary(next.restart());
  // The guide was not moved after the restart, so its place can only have come from the older
  // record.
  expect([last.byId(id)!.cfi, last.byId(userGuideId)!.cfi]).toEqual(['/6/8', '/6/2']);
  await last.removeFromShelf(id);
  expect(ofBooks().filter((key) => key === older || key.endsWith(id))).toEqual([]);
  last.dispose();
});

test('a damaged list loses no book', async () => {
  const device = copyOf(await settled);
  const list = device.stored.preferences.get('vuna.local_shelf.v2') as string;
  // Puts a number where the title's text belongs: the list still parses as JSON, but one field has
  // the wrong type.
  device.stored.preferences.set('vuna.local_shelf.v2', list.replace('"Emma"', '7'));
  const files = [...device.stored.files.keys()];
  const damaged = device.restart();
  const library = await openLocalLibrary(damaged);
  expect(library.books).toEqual([]);
  // The import makes the library store a new list while the damaged one is still unmended.
  await library.importFile(await bookToImport('Sanditon'));
  library.dispose();

  // Neither this start nor a later one takes the files for leftovers, and the list can still be mended.
  const later = await openLocalLibrary(damaged.restart());
  await later.createGroup('Novels');
  later.dispose();
  expect([...damaged.stored.preferences.values()].join()).toContain('"cfi":"/6/4"');
  expect([...damaged.stored.files.keys()]).toEqual(expect.arrayContaining(files));
  // The damaged text must survive word for word under some key, whichever it is.
  expect([...damaged.stored.preferences.values()]).toContain(list.replace('"Emma"', '7'));
});

test('groups keep their rules', async () => {
  const library = await openLocalLibrary(new FakeDevice());
  const novels = await library.createGroup('  Novels ');
  // `toBe` asks for the very same group: the name was trimmed when first stored, and a second
  // request creates nothing.
  expect(await library.createGroup('Novels')).toBe(novels);
  // Each of these signs takes two UTF-16 units, so the name has a `length` of 40 and passes only
  // if whole characters are counted.
  await library.createGroup('📚'.repeat(20));
  await expect(library.createGroup('x'.repeat(21))).rejects.toThrow('组名须为 1～20 个字符');
  await expect(library.renameGroup(novels.id, ' ')).rejects.toThrow('组名须为 1～20 个字符');
  await expect(library.renameGroup(novels.id, '📚'.repeat(20))).rejects.toThrow('组名已存在');
  await expect(library.renameGroup('local:1', 'Poems')).rejects.toThrow('分组不存在');
  // With the two groups above this makes 50. The calls start together, so each has to build on the
  // list left by the one before.
  await Promise.all(Array.from({ length: 48 }, (_, i) => library.createGroup(`${i}`)));
  // 'Novels' exists, yet the call is refused: at 50 groups the limit counts before the search for
  // an equal name.
  await expect(library.createGroup('Novels')).rejects.toThrow('分组数量已达上限');
  library.dispose();
});

test('a full device gives up what can be made again, so that a book can be deleted from it', async () => {
  const device = copyOf(await settled);
  // Stands for a device that has room again: taking the mock away lets writes through. `set` is
  // declared on the next line, which works because this runs only during the removal.
  const library = await openLocalLibrary(device, { makeRoom: async () => set.mockRestore() });
  const set = vi.spyOn(device.preferences, 'setAll').mockRejectedValue(new Error('full'));
  const id = emma(library);
  await library.removeFromShelf(id);
  library.dispose();
  const next = await openLocalLibrary(device.restart());
  expect(next.byId(id)).toBeUndefined();
  await expectSoundFiles(next, device);
  next.dispose();
});

test('a refused write is repeated until it is stored', async () => {
  vi.useFakeTimers();
  const device = copyOf(await settled);
  const library = await openLocalLibrary(device);
  const set = vi.spyOn(device.preferences, 'setAll');
  // Only the first two writes are refused; after that the spy falls back to the real method.
  for (let i = 0; i < 2; i++) set.mockRejectedValueOnce(new Error('full'));
  await library.pin(emma(library));
  await vi.advanceTimersByTimeAsync(10_000);
  // Two refusals and the write that succeeds. The further 20 s below show that repeating ends once
  // it is stored.
  expect(set).toHaveBeenCalledTimes(3);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(set).toHaveBeenCalledTimes(3);
  library.dispose();
  vi.useRealTimers();
  const next = await openLocalLibrary(device.restart());
  expect(next.byId(emma(next))!.pinnedAt).toBeDefined();
  next.dispose();
});
