import { expect, test } from 'vitest';
import { FakeDevice } from './fake_device.ts';
import { atEveryStep } from './faults.ts';

test.each([
  ['fail', ['bc', 'ac', 'ab', 'abc']],
  ['stop', ['', 'a', 'ab', 'abc']],
] as const)('%s strikes at every write in turn, and a restart finds what was stored', async (kind, expected) => {
  const found: string[] = [];
  await atEveryStep(kind, async (faults) => {
    const device = new FakeDevice(faults);
    await device.preferences.set('a', 'a').catch(() => {});
    await device.files.write('documents', 'b', 'b').catch(() => {});
    await device.secureStorage.write('c', 'c').catch(() => {});
    const after = device.restart();
    found.push(
      [
        after.preferences.getString('a'),
        (await after.files.exists('documents', 'b')) && 'b',
        await after.secureStorage.read('c'),
      ]
        .filter(Boolean)
        .join(''),
    );
  });
  expect(found).toEqual(expected);
});
