import { afterEach, expect, test, vi } from 'vitest';
import { keepStorage, storageExpires } from './device_storage.ts';

interface Place {
  readonly standalone?: boolean;
  readonly isKept?: boolean;
  readonly vunaHost?: object;
}

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['a tab on an iPhone', { standalone: false }, true],
  ['one that may keep its data', { standalone: false, isKept: true }, false],
  ['one within a native app', { standalone: false, vunaHost: {} }, false],
  ['the Home Screen', { standalone: true }, false],
  ['another browser', {}, false],
])('whether what is stored expires in %s', async (_, { isKept = false, vunaHost, standalone }: Place, expires) => {
  const storage = { persisted: async () => false, persist: async () => isKept };
  vi.stubGlobal('navigator', { storage, standalone });
  vi.stubGlobal('window', { vunaHost });
  await keepStorage();
  expect(storageExpires.value).toBe(expires);
});
