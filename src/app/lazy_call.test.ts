import { expect, test, vi } from 'vitest';
import { lazyCall, lazyLayer } from './lazy_call.ts';
import { FakeViewContext } from './testing/fake_view_context.ts';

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

test('a dialog whose code does not come says so, and ends as if it had been dismissed', async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  const context = new FakeViewContext('english');
  const ask = lazyLayer(
    vi
      .fn(async () => async (_: FakeViewContext, answer: string) => {
        if (answer === '') throw new Error('Its own failure');
        return answer;
      })
      .mockRejectedValueOnce(new TypeError('Failed to fetch dynamically imported module')),
  );
  expect([await ask(context, 'yes'), context.toast]).toEqual([undefined, 'Could not load. Check your connection.']);
  expect(await ask(context, 'yes')).toBe('yes');
  await expect(ask(context, '')).rejects.toThrow('Its own failure');
});

test('a dialog stays away from a reader who has gone elsewhere; a second tap on its button opens it once', async () => {
  const context = new FakeViewContext();
  const open = vi.fn(() => 'answer');
  const ask = lazyLayer(async () => open);
  const first = ask(context);
  context.navigator.back();
  expect(await Promise.all([first, ask(context)])).toEqual([undefined, 'answer']);
  expect(open).toHaveBeenCalledTimes(1);
});
