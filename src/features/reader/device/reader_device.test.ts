/*
 * Checks what `borrowDevice` asks of the device, by the order of the calls that a logging device
 * writes down. Real settings controllers and a real situation drive it, while the engine is a pair
 * of mocks. Each test compares the calls at the start, after changes and after giving back.
 */
import { expect, test, vi } from 'vitest';
import { AppSettingsController } from '../../../data/settings/app_settings_controller.ts';
import { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { ReadingSituation } from '../reading_situation.ts';
import { loggingDevice } from '../testing/device_in_tests.ts';
import { borrowDevice } from './reader_device.ts';

function borrow(androidSdk?: number) {
  const log: string[] = [];
  const device = loggingDevice(log, androidSdk);
  const engine = { next: vi.fn(async () => true), prev: vi.fn(async () => true) };
  const situation = new ReadingSituation();
  const appSettings = new AppSettingsController(new FakeDevice().preferences);
  const readerSettings = new ReaderSettingsController(undefined);
  const giveBack = borrowDevice(device, engine, situation, { appSettings, readerSettings });
  // Waits for a timer, so that promise callbacks already queued can log first, then empties the
  // log. Each answer thus holds only what came since the last one; calls of other kinds are
  // dropped, not kept for later.
  const calls = async (kinds: RegExp) => {
    await new Promise((resolve) => setTimeout(resolve));
    return log.splice(0).filter((call) => kinds.test(call));
  };
  return { device, engine, situation, appSettings, readerSettings, giveBack, calls };
}

test('each wish reaches the device once, and everything is given back', async () => {
  const { device, engine, situation, readerSettings, giveBack, calls } = borrow();
  const kinds = /awake|landscape|light|keys/;
  // Brightness and volume keys are missing here because their first wishes equal the state before.
  expect(await calls(kinds)).toEqual(['awake true', 'landscape false']);
  // The second 0.4 must cause no call, and paging, switched on in the first pass, is told once.
  // Undefined hands the brightness back to the system.
  for (const brightness of [0.4, 0.4, undefined, 0.2]) {
    await readerSettings.update(readerSettings.settings.copyWith({ brightness, volumeKeyPaging: true }));
  }
  expect(await calls(kinds)).toEqual(['light 0.4', 'keys true', 'light system', 'light 0.2']);

  device.pressKey('next');
  situation.ready.value = true;
  // The press before `ready` was ignored. Now any direction other than `prev` turns forward, so
  // each mock ends with one call.
  for (const key of ['prev', 'anything']) device.pressKey(key);
  giveBack();
  device.pressKey('prev');
  expect([engine.prev.mock.calls, engine.next.mock.calls]).toEqual([[['volumeKey']], [['volumeKey']]]);
  // The wishes are taken back in the reverse of the order in which they were made.
  expect(await calls(kinds)).toEqual(['keys false', 'light system', 'landscape true', 'awake false']);
});

test.each([
  [undefined, [], ['status false'], ['mode top,bottom', 'status null']],
  [35, [], ['status false'], ['mode edgeToEdge', 'status null']],
  [34, ['mode top,bottom', 'status true'], ['mode bottom', 'status false'], ['mode edgeToEdge', 'status null']],
  [28, ['mode top,bottom', 'status true'], ['mode bottom', 'status false'], ['mode top,bottom', 'status null']],
])("the system's bars on Android level %s", async (level, withBars, withoutStatusBar, afterwards) => {
  const { situation, appSettings, giveBack, calls } = borrow(level);
  const kinds = /mode|status/;
  // Only the first pair is compared: once a level below 35 is known, another mode and status
  // follow, which this call clears from the log too.
  expect((await calls(kinds)).slice(0, 2)).toEqual(['mode edgeToEdge', 'status true']);
  situation.barsShown.value = true;
  expect(await calls(kinds)).toEqual(withBars);
  await appSettings.update(appSettings.settings.copyWith({ showStatusBar: false }));
  expect(await calls(kinds)).toEqual(withoutStatusBar);
  giveBack();
  expect(await calls(kinds)).toEqual(afterwards);
});
