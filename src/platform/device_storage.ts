import { debugLog, describeError } from '../common/debug_log.ts';
import type { Files } from './files.ts';
import { MemoryFiles } from './memory_files.ts';
import { MemorySecureStorage } from './memory_secure_storage.ts';
import type { Preferences } from './preferences.ts';
import type { SecureStorage } from './secure_storage.ts';
import { StoredPreferences } from './stored_preferences.ts';
import { openWebDatabase } from './web_database.ts';
import { WebFiles } from './web_files.ts';
import { openWebPreferences } from './web_preferences.ts';
import { openWebSecureStorage } from './web_secure_storage.ts';

export interface DeviceStorage {
  readonly preferences: Preferences;
  readonly files: Files;
  readonly secureStorage: SecureStorage;
  /** False where the browser refuses to store: everything then lives as long as the page. */
  readonly persistent: boolean;
}

/** Opens all stores or none: records of books whose files are gone would help nobody. */
export async function openDeviceStorage(beforeChange: () => void = () => {}): Promise<DeviceStorage> {
  try {
    const [database, files] = await Promise.all([openWebDatabase(), WebFiles.open(beforeChange)]);
    const [preferences, secureStorage] = await Promise.all([
      openWebPreferences(database, beforeChange),
      openWebSecureStorage(database, beforeChange),
    ]);
    return { preferences, files, secureStorage, persistent: true };
  } catch (error) {
    debugLog(`The browser stores nothing: ${describeError(error)}`);
    return memoryStorage();
  }
}

export function memoryStorage(): DeviceStorage {
  return {
    preferences: new StoredPreferences([], async () => {}),
    files: new MemoryFiles(),
    secureStorage: new MemorySecureStorage(),
    persistent: false,
  };
}
