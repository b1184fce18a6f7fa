import { expect, test, vi } from 'vitest';
import { lazyCall } from './lazy_call.ts';

test('a second tap while the code loads opens nothing more, and a failed load is tried again', async () => {
  const open = vi.fn((place: string) => `opened from ${place}`);
  const load = vi.fn(async () => open).mockRejectedValueOnce(new Error('offline'));
  const show = lazyCall(load);
  await expect(show('shelf')).rejects.toThrow('offline');
  await Promise.all([show('shelf'), show('shelf'), show('reader')]);
  expect(open.mock.calls).toEqual([['shelf'], ['reader']]);
  void show('shelf');
  expect(open).toHaveBeenCalledTimes(3);
});
