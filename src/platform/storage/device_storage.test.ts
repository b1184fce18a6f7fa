import { afterEach, expect, test, vi } from 'vitest';
import { keepStorage, storageRisk } from './device_storage.ts';

interface Place {
  readonly standalone?: boolean;
  readonly isKept?: boolean;
  readonly vunaHost?: object;
  /** Of a browser that can install apps. */
  readonly display?: string;
}

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['a tab on an iPhone', { standalone: false }, 'weekAway'],
  ['one that may keep its data', { standalone: false, isKept: true }, undefined],
  ['one within a native app', { standalone: false, vunaHost: {} }, undefined],
  ['the Home Screen', { standalone: true }, undefined],
  ['a tab of Chromium', { display: 'browser' }, 'fullDisk'],
  ['one that is much used', { display: 'browser', isKept: true }, undefined],
  ['an installed app', { display: 'standalone' }, undefined],
  ['another browser', {}, undefined],
])('what threatens the data of %s', async (_, { isKept = false, vunaHost, standalone, display }: Place, risk) => {
  const storage = { persisted: async () => false, persist: async () => isKept };
  vi.stubGlobal('navigator', { storage, standalone });
  vi.stubGlobal('window', { vunaHost, ...(display && { onappinstalled: null }) });
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: query === `(display-mode: ${display})` }));
  vi.stubGlobal('addEventListener', () => {});
  await keepStorage();
  expect(storageRisk.value).toBe(risk);
});
