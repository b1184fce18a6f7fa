/*
 * Tries the device storage in real browser pages, through the `storageTools` that a bare test page
 * puts on its window. The shared cases run first, then what needs a browser: lost connections, a
 * database of a lower version, a second window, a page being left. A test breaks something by
 * patching built-in objects inside the page, or by `closeDatabase`, which is there only if
 * `watchDatabase` ran before the page was opened. Results are mostly read back through another
 * `openDeviceStorage` or after a reload, not from the storage that wrote them.
 */
import type { Page } from '@playwright/test';
import { storageCases } from '../src/platform/testing/storage_cases.ts';
import { expect, test, watchDatabase } from './testing/app.ts';

async function open(page: Page): Promise<void> {
  await page.goto('/e2e/pages/storage.html');
  await page.waitForFunction(() => 'storageTools' in window);
}

/** What keeps some browsers from writing files, which then lie in the database. */
const noFiles = {
  'files can not be written': () => void Reflect.deleteProperty(FileSystemFileHandle.prototype, 'createWritable'),
  'files can not be moved': () =>
    void (FileSystemFileHandle.prototype.move = () => Promise.reject(new DOMException('Denied', 'NotAllowedError'))),
};

/**
 * A case with "file" in its name gives two entries with the same `index`, so both run the same
 * steps and expect the same result. The choice goes by the name alone: a case about files that
 * lacks the word runs just once.
 */
const everyCase = storageCases.flatMap(({ name, expected }, index) => [
  { index, name, expected, limit: () => {} },
  ...(name.includes('file')
    ? [{ index, name: `${name}, in the database`, expected, limit: noFiles['files can not be written'] }]
    : []),
]);

for (const { index, name, expected, limit } of everyCase) {
  test(`browser storage: ${name}`, async ({ page }) => {
    // The function is sent as text and runs before the page's own scripts, so it must use nothing
    // from outside its body.
    await page.addInitScript(limit);
    await open(page);
    // Only the index goes into the page, as a function such as `run` can not be passed. The page
    // looks it up in its own `storageCases`, which must have the same order as the list here.
    const seen = await page.evaluate(async (at) => {
      const { openDeviceStorage, storageCases: cases, storageRefused } = window.storageTools;
      const device = await openDeviceStorage();
      if (storageRefused.value) throw new Error('The browser refused to store.');
      return cases[at]!.run(device, () => openDeviceStorage());
    }, index);
    expect(seen).toEqual(expected);
  });
}

for (const [what, limit] of Object.entries(noFiles)) {
  test(`where ${what}, they outlive lost connections, a full device and the browser's update`, async ({ page }) => {
    await watchDatabase(page);
    // Kept so that the limit can be lifted again further down.
    const limiting = await page.addInitScript(limit);
    await open(page);
    const seen = await page.evaluate(async () => {
      const { openDeviceStorage, storageRefused } = window.storageTools;
      const { files } = await openDeviceStorage();
      await files.write('documents', 'books/a', 'old');
      // The next write finds its connection closed and has to open another.
      window.closeDatabase();
      await files.write('documents', 'books/b', 'kept');
      const { put } = IDBObjectStore.prototype;
      // The prototype is shared by all object stores, so connections that are already open are hit
      // too.
      IDBObjectStore.prototype.put = () => {
        throw new DOMException('The device is full.', 'QuotaExceededError');
      };
      const refusal = await files.write('documents', 'books/a', 'new').catch((error: Error) => error.name);
      const told = storageRefused.value;
      IDBObjectStore.prototype.put = put;
      const inSystem = [];
      // Lists the root of the browser's private file system. It must be empty: the files went into
      // the database, and no attempt left anything behind.
      for await (const name of (await navigator.storage.getDirectory()).keys()) inSystem.push(name);
      return { refusal, told, inSystem };
    });
    expect(seen).toEqual({ refusal: 'QuotaExceededError', told: true, inSystem: [] });

    // From here on the browser can write and move files, as after an update. Both books still lie
    // in the database and must be found there, "books/a" with its old text, since the refused
    // write may not have damaged it.
    await limiting.dispose();
    await page.reload();
    await open(page);
    const found = await page.evaluate(async () => {
      const { files } = await window.storageTools.openDeviceStorage();
      return [await files.readText('documents', 'books/a'), await files.readText('documents', 'books/b')];
    });
    expect(found).toEqual(['old', 'kept']);
  });
}

test('all that the version before has stored is there', async ({ page }) => {
  await open(page);
  const seen = await page.evaluate(async () => {
    // This has to come before `openDeviceStorage`, which then meets a database that is already
    // filled. The stores have no key path, so `put` takes the value first and the key second.
    const opening = indexedDB.open('vuna', 2);
    opening.onupgradeneeded = () => {
      for (const name of ['preferences', 'records', 'secrets', 'keys']) opening.result.createObjectStore(name);
      opening.transaction!.objectStore('preferences').put('de', 'language');
      opening.transaction!.objectStore('records').put('noted', 'note');
    };
    await new Promise((resolve) => (opening.onsuccess = resolve));
    // A connection left open here would block an upgrade, as nothing in this test answers
    // `versionchange`.
    opening.result.close();
    const documents = await (await navigator.storage.getDirectory()).getDirectoryHandle('documents', { create: true });
    const books = await documents.getDirectoryHandle('books', { create: true });
    const file = await (await books.getFileHandle('a.epub', { create: true })).createWritable();
    await file.write('a book');
    // What was written reaches the file only on closing.
    await file.close();
    const { preferences, records, files } = await window.storageTools.openDeviceStorage();
    return [preferences.get('language'), await records.get('note'), await files.readText('documents', 'books/a.epub')];
  });
  expect(seen).toEqual(['de', 'noted', 'a book']);
});

test('a window that loses the data stores its last changes before, and nothing after', async ({ page, context }) => {
  const second = await context.newPage();
  await open(page);
  await open(second);
  const held = await page.evaluate(async () => {
    // The callback names `storage` before its declaration below. That works because it runs only
    // when the lock is lost, long after the assignment.
    const lock = new window.storageTools.WindowLock(() => void storage.preferences.set('last', 'stored'));
    const claimed = await lock.claim();
    const storage = await window.storageTools.openDeviceStorage(lock.assertHeld);
    const late = () =>
      Promise.all(
        [storage.preferences.set('last', 'late'), storage.files.write('documents', 'late', '')].map((write) =>
          write.catch((error: Error) => error.name),
        ),
      );
    // Left on the window, so that a later `evaluate` can write with the same storage once the
    // second window has taken over.
    Object.assign(window, { late });
    return claimed;
  });
  const taken = await second.evaluate(async () => {
    const lock = new window.storageTools.WindowLock(() => {});
    const claimed = await lock.claim();
    await lock.takeOver();
    return [claimed, lock.held];
  });
  // The first claim succeeds, the second fails while the first window holds the lock, and
  // `takeOver` then wins it.
  expect([held, taken]).toEqual([true, [false, true]]);
  expect(await page.evaluate(() => (window as unknown as { late(): unknown }).late())).toEqual([
    'StateError',
    'StateError',
  ]);
  const found = await second.evaluate(async () => {
    const { preferences, files } = await window.storageTools.openDeviceStorage();
    return [preferences.getString('last'), await files.exists('documents', 'late')];
  });
  expect(found).toEqual(['stored', false]);
});

// One write: of several, Chromium now and then loses those after the first.
for (const store of ['preferences', 'records'] as const) {
  test(`what is changed among the ${store} while the page is being left is stored`, async ({ page }) => {
    await open(page);
    await page.evaluate(async (store) => {
      const storage = await window.storageTools.openDeviceStorage();
      // Nothing can wait for this write: it starts while the reload below is already taking the
      // page away.
      addEventListener('pagehide', () => void storage[store].setAll({ place: 'new' }));
    }, store);
    await page.reload();
    await page.waitForFunction(() => 'storageTools' in window);
    const found = await page.evaluate(async (store) => {
      const storage = await window.storageTools.openDeviceStorage();
      return storage[store].get('place');
    }, store);
    expect(found).toBe('new');
  });
}

test('a window that may not write leaves the stores to the older version that works with them', async ({ page }) => {
  await open(page);
  const seen = await page.evaluate(async () => {
    let taken = false;
    const opening = indexedDB.open('vuna', 1);
    opening.onupgradeneeded = () => {
      for (const name of ['preferences', 'secrets', 'keys']) opening.result.createObjectStore(name);
    };
    await new Promise((resolve) => (opening.onsuccess = resolve));
    // The browser sends this event when somebody asks for a higher version. `taken` staying false
    // thus shows that no upgrade was even attempted.
    opening.result.onversionchange = () => {
      taken = true;
      opening.result.close();
    };
    const { openDeviceStorage, storageRefused } = window.storageTools;
    const refuse = () => {
      throw new Error('Another window has the data.');
    };
    // Opening must succeed although `refuse` throws. It gives empty preferences and does not count
    // as refused storage.
    const { preferences } = await openDeviceStorage(refuse);
    return [taken, storageRefused.value, preferences.keys()];
  });
  expect(seen).toEqual([false, false, []]);
});

test('a lost connection is opened again and keeps the order of writes, but not once the data are another’s', async ({
  page,
}) => {
  await watchDatabase(page);
  await open(page);
  const seen = await page.evaluate(async () => {
    const { openDeviceStorage } = window.storageTools;
    const outcome = (step: Promise<unknown>) => step.catch((error: Error) => error.name);
    let held = true;
    const { preferences, records, secureStorage } = await openDeviceStorage(() => {
      if (!held) throw new Error('Another window has the data.');
    });
    window.closeDatabase();
    // Three writes start at once on a closed connection. The stored turn must be 3, the last one
    // asked for.
    await Promise.all([1, 2, 3].map((turn) => preferences.set('turn', turn)));
    window.closeDatabase();
    await secureStorage.write('secret', 'kept');
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = () => {
      // Puts the real method back before failing, so only the first attempt fails and a repeated
      // one succeeds.
      IDBObjectStore.prototype.put = put;
      throw new DOMException('Connection to the database server lost.', 'UnknownError');
    };
    await records.setAll({ record: 'kept' });
    window.closeDatabase();
    // Set after the connection is closed, so that the next read needs a new one and meets the
    // guard.
    held = false;
    const withoutLock = await outcome(records.get('record'));

    const later = await openDeviceStorage();
    const stored = [
      later.preferences.get('turn'),
      await later.secureStorage.read('secret'),
      await later.records.get('record'),
    ];
    // Deletion succeeds only once all connections are closed, so `later` has to give up its own.
    // Its next write must then fail instead of creating the database anew.
    await new Promise((resolve) => (indexedDB.deleteDatabase('vuna').onsuccess = resolve));
    return { stored, withoutLock, superseded: await outcome(later.records.setAll({ record: 'late' })) };
  });
  expect(seen).toEqual({ stored: [3, 'kept', 'kept'], withoutLock: 'StateError', superseded: 'StateError' });
});

test('a page that the browser connects no more is loaded anew', async ({ page }) => {
  await watchDatabase(page);
  await open(page);
  await page.evaluate(async () => {
    const { records } = await window.storageTools.openDeviceStorage();
    await records.setAll({ note: 'kept' });
    // The patch goes away with the document, so only a reload can reach the database again.
    indexedDB.open = () => {
      const message = 'Connection to Indexed Database server lost. Refresh the page to try again';
      throw new DOMException(message, 'UnknownError');
    };
    window.closeDatabase();
    // Delayed so that `evaluate` can return before the reload ends its surroundings.
    setTimeout(() => records.get('note'));
  });
  await page.waitForEvent('load');
  const found = await page.evaluate(async () => (await window.storageTools.openDeviceStorage()).records.get('note'));
  expect(found).toBe('kept');
});

test('a refused write is told until the next one works; a refused setting is stored with it', async ({ page }) => {
  await open(page);
  const seen = await page.evaluate(async () => {
    const { openDeviceStorage, storageRefused } = window.storageTools;
    const { preferences, records } = await openDeviceStorage();
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('The device is full.', 'QuotaExceededError');
    };
    const refusal = await preferences.set('size', 22).catch((error: Error) => error.name);
    const whileFull = storageRefused.value;
    IDBObjectStore.prototype.put = put;
    // A successful write to another store clears the refusal and also brings in the size of 22
    // that failed before.
    await records.setAll({ note: 'stored' });
    const { preferences: stored } = await openDeviceStorage();
    return [refusal, whileFull, storageRefused.value, stored.get('size')];
  });
  expect(seen).toEqual(['QuotaExceededError', true, false, 22]);
});
