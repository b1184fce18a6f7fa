import { expect, test, vi } from 'vitest';
import { hostChannel, MissingHostError, type NativeHost } from './host_channel.ts';

test('a browser has no volume keys; a native app around the page has, and its calls reach the handler', async () => {
  const keys = hostChannel('vuna/volume_keys');
  vi.stubGlobal('window', {});
  await expect(keys.invoke('setEnabled', { enabled: true })).rejects.toBeInstanceOf(MissingHostError);

  const host: NativeHost = { invoke: vi.fn(async () => 'done'), onCall: undefined };
  vi.stubGlobal('window', { vunaHost: host });
  const pressed: unknown[] = [];
  keys.setHandler((method, direction) => pressed.push([method, direction]));
  expect(await keys.invoke('setEnabled', { enabled: true })).toBe('done');
  await host.onCall?.('vuna/volume_keys', 'pageFlip', 'prev');
  await host.onCall?.('vuna/file_import', 'filesAvailable');
  keys.setHandler(undefined);
  await host.onCall?.('vuna/volume_keys', 'pageFlip', 'next');
  expect(pressed).toEqual([['pageFlip', 'prev']]);
  vi.unstubAllGlobals();
});
