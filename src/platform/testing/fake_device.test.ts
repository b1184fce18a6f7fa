/*
 * Runs each of the `storageCases` on a `FakeDevice`, with `restart()` as the app's next start.
 */
import { expect, test } from 'vitest';
import { FakeDevice } from './fake_device.ts';
import { storageCases } from './storage_cases.ts';

test.each(storageCases)('fake device: $name', async ({ run, expected }) => {
  const device = new FakeDevice();
  expect(await run(device, async () => device.restart())).toEqual(expected);
});
