import type { DeviceStorage } from '../device_storage.ts';
import { MemoryFiles } from '../memory_files.ts';
import { MemorySecureStorage } from '../memory_secure_storage.ts';
import type { PreferenceValue, Preferences } from '../preferences.ts';
import { StoredPreferences } from '../stored_preferences.ts';
import { Faults } from './faults.ts';

/**
 * The storage of one device for tests. `restart()` gives what the app finds at its next start:
 * only what was stored, without faults; the old one's late writes are lost if it was stopped.
 *
 *     const device = new FakeDevice();
 *     const service = new Service(device.preferences, device.files);
 */
export class FakeDevice implements DeviceStorage {
  readonly preferences: Preferences;
  readonly files: MemoryFiles;
  readonly secureStorage: MemorySecureStorage;

  constructor(
    readonly faults = new Faults(),
    /** What is really stored; tests may look into it and damage it. */
    readonly stored = {
      preferences: new Map<string, PreferenceValue>(),
      files: new Map<string, Uint8Array<ArrayBuffer>>(),
      secrets: new Map<string, string>(),
    },
  ) {
    this.preferences = new StoredPreferences(stored.preferences, async (changes) => {
      faults.step(`preferences ${Object.keys(changes).join(', ')}`);
      // As in the browser: a value that can't be copied is refused, and lists are stored as they are now.
      for (const [key, value] of Object.entries(structuredClone(changes))) {
        if (value === undefined) stored.preferences.delete(key);
        else stored.preferences.set(key, value);
      }
    });
    this.files = new MemoryFiles(stored.files, faults.step);
    this.secureStorage = new MemorySecureStorage(stored.secrets, faults.step);
  }

  restart(): FakeDevice {
    return new FakeDevice(new Faults(), this.stored);
  }
}
