/*
 * Builds device controls for tests from the real system bar and volume key classes, over fake
 * channels that append each request to the caller's log.
 */
import type { HostCallHandler } from '../../../platform/host_channel.ts';
import type { DeviceControls } from '../device/reader_device.ts';
import { ReaderSystemUi } from '../device/reader_system_ui.ts';
import { VolumeKeyPaging } from '../device/volume_key_paging.ts';

/** A device that writes down what it is asked, as "awake true". */
export function loggingDevice(log: string[], androidSdk?: number): DeviceControls & { pressKey(key: string): void } {
  // Logs at the call itself, since an async function without an await runs straight through, and
  // then resolves to undefined.
  const note = (name: string) => async (value?: unknown) => void log.push(`${name} ${String(value)}`);
  let onCall: HostCallHandler | undefined;
  return {
    systemUi: new ReaderSystemUi({
      androidSdk: async () => androidSdk,
      setSystemMode: note('mode'),
      setStatusBarVisible: note('status'),
    }),
    volumeKeys: new VolumeKeyPaging({
      invoke: (_, args) => note('keys')((args as { enabled: boolean }).enabled),
      setHandler: (handler) => (onCall = handler),
    }),
    brightness: { current: async () => 1, set: note('light'), reset: () => note('light')('system') },
    keepScreenAwake: note('awake'),
    allowLandscape: note('landscape'),
    // Plays the platform's part by calling the handler that was set last; before one is set, the
    // key does nothing.
    pressKey: (key) => void onCall?.('pageFlip', key),
  };
}
