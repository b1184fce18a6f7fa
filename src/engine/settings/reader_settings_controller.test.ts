import { expect, test, vi } from 'vitest';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { ReaderSettings } from './reader_settings.ts';
import { ReaderSettingsController } from './reader_settings_controller.ts';

test('an update holds at once, is told before it is stored, and is there at the next start', async () => {
  const device = new FakeDevice();
  const controller = new ReaderSettingsController(device.preferences);
  let told = 0;
  controller.addListener(() => told++);
  const stored = controller.update(new ReaderSettings({ fontSize: 22 }));
  expect([controller.settings.fontSize, told]).toEqual([22, 1]);
  // Started before the update was written: the newer settings stay.
  await controller.load();
  expect([controller.settings.fontSize, told]).toEqual([22, 2]);
  await stored;

  const next = new ReaderSettingsController(device.restart().preferences);
  await next.load();
  expect(next.settings.fontSize).toBe(22);
});

test.each(['{', '[]', '{"fontSize":"big"}'])('the stored text %s changes nothing but is told of', async (text) => {
  const device = new FakeDevice();
  await device.preferences.set('reader_settings', text);
  const controller = new ReaderSettingsController(device.preferences);
  let told = 0;
  controller.addListener(() => told++);
  await controller.load();
  expect(controller.settings).toEqual(new ReaderSettings());
  expect(told).toBe(1);
});

test('the steps of a drag hold at once and are stored in one write at its end', () => {
  const { preferences } = new FakeDevice();
  const writes = vi.spyOn(preferences, 'set');
  const controller = new ReaderSettingsController(preferences);
  const release = controller.holdStoring();
  for (const fontSize of [19, 20, 21]) controller.change({ fontSize });
  controller.change({ textIndent: false });
  expect(controller.settings.fontSize).toBe(21);
  expect(writes).not.toHaveBeenCalled();
  release();
  expect(writes.mock.calls.map(([, text]) => JSON.parse(text as string))).toMatchObject([
    { fontSize: 21, textIndent: false },
  ]);
  controller.change({ fontSize: 14 });
  expect(writes).toHaveBeenCalledTimes(2);
});
