import { expect, test } from 'vitest';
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
