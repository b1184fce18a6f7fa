/*
 * Runs `StoredPreferences` against stores that refuse writes and checks what is stored once a
 * later write has worked. The first test goes through `FakeDevice` with injected faults, the
 * second through a store with a size limit.
 */
import { expect, test } from 'vitest';
import { FakeDevice } from '../testing/fake_device.ts';
import { atEveryStep } from '../testing/faults.ts';
import { StoredPreferences } from './stored_preferences.ts';

test('whichever write is refused, the next one that works brings the device up to date', async () => {
  await atEveryStep('fail', async (faults) => {
    const device = new FakeDevice(faults, { preferences: new Map([['old', 1]]) });
    const { preferences } = device;
    const writes = [{ size: 20 }, { total: 5, days: 'five' }, { size: 22, colour: 'red' }, { old: undefined }];
    for (const changes of writes) await preferences.setAll(changes).catch(() => {});
    // Follows a refusal with one more write, so that the earlier refused changes get their new
    // attempt.
    await preferences.set('room', true).catch(() => preferences.set('room', true));
    // `setAll` doesn't wait for the attempts that `storeRefused` starts; a timer lets their
    // promises settle first.
    await new Promise((resolve) => setTimeout(resolve));
    const expected = { size: 22, total: 5, days: 'five', colour: 'red', room: true };
    expect(Object.fromEntries(device.stored.preferences)).toEqual(expected);
  });
});

test('what is still too large is tried again by itself, and holds up no other', async () => {
  const stored = new Map<string, unknown>();
  let room = 0;
  const preferences = new StoredPreferences([], async (changes) => {
    // The list makes 110 characters of JSON and the size 11: room for 50 admits only the size,
    // room for 500 both.
    if (JSON.stringify(changes).length > room) throw new Error('full');
    for (const [key, value] of Object.entries(changes)) stored.set(key, value);
  });
  await preferences.set('list', 'x'.repeat(99)).catch(() => {});
  await preferences.set('size', 22).catch(() => {});
  for (const more of [50, 500]) {
    room = more;
    await preferences.set('room', more);
    await new Promise((resolve) => setTimeout(resolve));
    expect([...stored.keys()].includes('list'), `${more}`).toBe(more === 500);
    expect(stored.get('size')).toBe(22);
  }
});
