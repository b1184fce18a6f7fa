import { expect, test } from 'vitest';
import { ReaderSettingsController } from '../engine/settings/reader_settings_controller.ts';
import { FakeDevice } from '../platform/testing/fake_device.ts';
import { AppScope } from './app_scope.ts';
import { startServices } from './testing/app_in_tests.ts';

test('the services of later screens are made once, with the stored settings', async () => {
  const device = new FakeDevice();
  const earlier = new ReaderSettingsController(device.preferences);
  await earlier.update(earlier.settings.copyWith({ fontSize: 24 }));
  const { scope } = await startServices('reader', device);
  const { readerSettings } = scope;
  expect(readerSettings.settings.fontSize).toBe(24);
  expect(AppScope.of({ scope }).readerSettings).toBe(readerSettings);
});
