/*
 * Ties settings and reading situation to the device for as long as a book is open. Each wish is
 * computed again when any of its sources changes, and passed on only if its value differs from the
 * last one told. Everything borrowed registers its own undoing, and the returned function runs
 * these in reverse order.
 */
import { Endings } from '../../../common/async/endings.ts';
import { logFailure } from '../../../common/debug_log.ts';
import type { AppSettingsController } from '../../../data/settings/app_settings_controller.ts';
import type { ReaderEngine } from '../../../engine/reader/reader_engine.ts';
import type { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';
import { screenBrightness, type ScreenBrightnessService } from '../../../platform/brightness.ts';
import { allowLandscape } from '../../../platform/orientation.ts';
import { keepScreenAwake } from '../../../platform/wake_lock.ts';
import type { ReadingSituation } from '../reading_situation.ts';
import { ReaderSystemUi } from './reader_system_ui.ts';
import { VolumeKeyPaging } from './volume_key_paging.ts';

/** What a reading screen borrows of the device. */
export interface DeviceControls {
  readonly systemUi: ReaderSystemUi;
  readonly volumeKeys: VolumeKeyPaging;
  readonly brightness: ScreenBrightnessService;
  /**
   * This and `allowLandscape` are passed on as bare functions, so an implementation can't rely on
   * `this`.
   */
  keepScreenAwake(isOn: boolean): Promise<unknown>;
  allowLandscape(isAllowed: boolean): Promise<void>;
}

export function deviceControls(): DeviceControls {
  return {
    systemUi: new ReaderSystemUi(),
    volumeKeys: new VolumeKeyPaging(),
    brightness: screenBrightness,
    keepScreenAwake,
    allowLandscape,
  };
}

export interface DeviceSettings {
  readonly appSettings: AppSettingsController;
  readonly readerSettings: ReaderSettingsController;
}

/** Sets the device as the reader wants it while a book is open. Returns the function that gives everything back. */
export function borrowDevice(
  { systemUi, volumeKeys, brightness, ...device }: DeviceControls,
  engine: Pick<ReaderEngine, 'next' | 'prev'>,
  situation: ReadingSituation,
  { appSettings, readerSettings }: DeviceSettings,
): () => void {
  const endings = new Endings();

  /** Tells the device of a wish whenever that changes, and in the end of how it was before. */
  function borrow<T>(wish: () => T, before: T, tell: (value: T) => Promise<unknown>): void {
    // Starts at the state before, so a wish that equals it causes no call, neither now nor at the
    // end.
    let told = before;
    const change = (value: T) => {
      // `told` is set before the device answers. A refused call is therefore not repeated until
      // the wish changes. The comparison is by identity, which suits the booleans and numbers used
      // here.
      if (value !== told) attempt(tell((told = value)));
    };
    endings.add(() => change(before));
    // Registered after the final `change(before)`, so in reverse order the listening ends first
    // and no late change can bring the wish back.
    for (const source of [appSettings, readerSettings, situation]) endings.listen(source, () => change(wish()));
    change(wish());
  }

  // Both wishes about the bars come before `enter`, while the system UI merely remembers them, so
  // its first call already fits. At the end `leave` runs before they are undone, and undoing them
  // then sends nothing.
  borrow(
    () => appSettings.settings.showStatusBar,
    true,
    (isVisible) => systemUi.setStatusBarVisible(isVisible),
  );
  borrow(
    () => situation.barsShown.value,
    false,
    (isVisible) => systemUi.setChromeVisible(isVisible),
  );
  attempt(systemUi.enter());
  endings.add(() => attempt(systemUi.leave()));

  // The screen may sleep once the app is in the background; the wish is made again on return.
  borrow(() => appSettings.settings.keepAwake && situation.inForeground.value, false, device.keepScreenAwake);
  borrow(() => appSettings.settings.allowLandscape, true, device.allowLandscape);
  borrow(
    () => readerSettings.settings.brightness,
    undefined,
    (value) => (value === undefined ? brightness.reset() : brightness.set(value)),
  );

  // Keys pressed before the text is ready do nothing.
  volumeKeys.setHandler((direction) => {
    if (situation.ready.value) void (direction === 'prev' ? engine.prev('volumeKey') : engine.next('volumeKey'));
  });
  endings.add(() => volumeKeys.setHandler(undefined));
  borrow(
    () => readerSettings.settings.volumeKeyPaging,
    false,
    (isOn) => volumeKeys.setEnabled(isOn),
  );
  return () => endings.dispose();
}

function attempt(call: Promise<unknown>): void {
  call.catch(logFailure('The device refused'));
}
