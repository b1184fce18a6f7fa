import type { DeviceStorage } from '../storage/device_storage.ts';
import { MemoryFiles } from '../storage/memory_files.ts';
import { MemoryRecords } from '../storage/memory_records.ts';
import { MemorySecureStorage } from '../storage/memory_secure_storage.ts';
import type { PreferenceValue, Preferences } from '../storage/preferences.ts';
import { StoredPreferences } from '../storage/stored_preferences.ts';
import { Faults } from './faults.ts';

interface StoredOnDevice {
  readonly preferences: Map<string, PreferenceValue>;
  readonly records: Map<string, string>;
  readonly files: Map<string, Uint8Array<ArrayBuffer>>;
  readonly secrets: Map<string, string>;
}

/**
 * The storage of one device for tests. `restart()` gives what the app finds at its next start:
 * only what was stored, without faults; the old one's late writes are lost if it was stopped.
 *
 *     const device = new FakeDevice();
 *     const service = new Service(device.preferences, device.files);
 */
export class FakeDevice implements DeviceStorage {
  /** What is really stored; tests may look into it and damage it. */
  readonly stored: StoredOnDevice;
  readonly preferences: Preferences;
  readonly records: MemoryRecords;
  readonly files: MemoryFiles;
  readonly secureStorage: MemorySecureStorage;

  constructor(
    readonly faults = new Faults(),
    stored: Partial<StoredOnDevice> = {},
  ) {
    this.stored = { preferences: new Map(), records: new Map(), files: new Map(), secrets: new Map(), ...stored };
    this.preferences = new StoredPreferences(this.stored.preferences, async (changes) => {
      faults.step(`preferences ${Object.keys(changes).join(', ')}`);
      // As in the browser: a value that can't be copied is refused, and lists are stored as they are now.
      for (const [key, value] of Object.entries(structuredClone(changes))) {
        if (value === undefined) this.stored.preferences.delete(key);
        else this.stored.preferences.set(key, value);
      }
    });
    this.records = new MemoryRecords(this.stored.records, faults.step);
    this.files = new MemoryFiles(this.stored.files, faults.step);
    this.secureStorage = new MemorySecureStorage(this.stored.secrets, faults.step);
  }

  restart(): FakeDevice {
    return new FakeDevice(new Faults(), this.stored);
  }
}
