import type { Page } from '@playwright/test';
import { storageCases } from '../src/platform/testing/storage_cases.ts';
import { expect, test } from './testing.ts';

async function open(page: Page): Promise<void> {
  await page.goto('/e2e/pages/storage.html');
  await page.waitForFunction(() => 'storageTools' in window);
}

for (const [index, { name, expected }] of storageCases.entries()) {
  test(`browser storage: ${name}`, async ({ page }) => {
    await open(page);
    const seen = await page.evaluate(async (at) => {
      const { openDeviceStorage, storageCases: cases, storageRefused } = window.storageTools;
      const device = await openDeviceStorage();
      if (storageRefused.value) throw new Error('The browser refused to store.');
      return cases[at]!.run(device, () => openDeviceStorage());
    }, index);
    expect(seen).toEqual(expected);
  });
}

test('a window that loses the data stores its last changes before, and nothing after', async ({ page, context }) => {
  const second = await context.newPage();
  await open(page);
  await open(second);
  const held = await page.evaluate(async () => {
    const lock = new window.storageTools.WindowLock(() => void storage.preferences.set('last', 'stored'));
    const claimed = await lock.claim();
    const storage = await window.storageTools.openDeviceStorage(lock.assertHeld);
    const late = () =>
      Promise.all(
        [storage.preferences.set('last', 'late'), storage.files.write('documents', 'late', '')].map((write) =>
          write.catch((error: Error) => error.name),
        ),
      );
    Object.assign(window, { late });
    return claimed;
  });
  const taken = await second.evaluate(async () => {
    const lock = new window.storageTools.WindowLock(() => {});
    const claimed = await lock.claim();
    await lock.takeOver();
    return [claimed, lock.held];
  });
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

test('a window that may not write leaves the stores to the older version that works with them', async ({ page }) => {
  await open(page);
  const seen = await page.evaluate(async () => {
    let taken = false;
    const opening = indexedDB.open('vuna', 1);
    opening.onupgradeneeded = () => {
      for (const name of ['preferences', 'secrets', 'keys']) opening.result.createObjectStore(name);
    };
    await new Promise((resolve) => (opening.onsuccess = resolve));
    opening.result.onversionchange = () => {
      taken = true;
      opening.result.close();
    };
    const { openDeviceStorage, storageRefused } = window.storageTools;
    const refuse = () => {
      throw new Error('Another window has the data.');
    };
    const { preferences } = await openDeviceStorage(refuse);
    return [taken, storageRefused.value, preferences.keys()];
  });
  expect(seen).toEqual([false, false, []]);
});
