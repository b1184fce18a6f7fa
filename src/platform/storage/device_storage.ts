import { ValueNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { DatabaseFiles } from './database_files.ts';
import type { Files } from './files.ts';
import { MemoryFiles } from './memory_files.ts';
import { MemoryRecords } from './memory_records.ts';
import { MemorySecureStorage } from './memory_secure_storage.ts';
import type { Preferences } from './preferences.ts';
import type { Records } from './records.ts';
import type { SecureStorage } from './secure_storage.ts';
import { StoredPreferences } from './stored_preferences.ts';
import { WebDatabase } from './web_database.ts';
import { WebFiles } from './web_files.ts';
import { openWebPreferences } from './web_preferences.ts';
import { WebRecords } from './web_records.ts';
import { openWebSecureStorage } from './web_secure_storage.ts';

export interface DeviceStorage {
  readonly preferences: Preferences;
  readonly records: Records;
  readonly files: Files;
  readonly secureStorage: SecureStorage;
}

/** The browser stores nothing, or has refused the last write: the reader is told before it matters. */
export const storageRefused = new ValueNotifier(false);

/**
 * What may clear the data of a tab, but not of an installed app. Safari on iPhones and iPads does it after a week without
 * a visit, Chromium when the disk is full. Firefox asks the reader itself.
 */
export const storageRisk = new ValueNotifier<'weekAway' | 'fullDisk' | undefined>(undefined);

declare global {
  interface Navigator {
    /** Missing in the standard library's types, and in all browsers but those on iPhones and iPads. */
    readonly standalone?: boolean;
  }
}

/**
 * Opens all stores or none: records of books whose files are gone would help nobody.
 * Where the browser refuses, everything lives as long as the page. `beforeChange` throws where another window has the
 * data; `onBlocked` tells that the opening waits for a window with an older version to close.
 */
export async function openDeviceStorage(beforeChange = () => {}, onBlocked = () => {}): Promise<DeviceStorage> {
  try {
    const mayChange = () => passes(beforeChange);
    const [database, system] = await Promise.all([WebDatabase.open(mayChange, onBlocked), WebFiles.open(beforeChange)]);
    const [preferences, secureStorage, files] = await Promise.all([
      openWebPreferences(database, beforeChange),
      openWebSecureStorage(database, beforeChange),
      // A second window works with none, and leftovers are the other's work.
      mayChange() ? openFiles(system, new DatabaseFiles(database, beforeChange)) : system,
    ]);
    database.refused.addListener(() => (storageRefused.value = database.refused.value));
    storageRefused.value = database.refused.value;
    return { preferences, records: new WebRecords(database, beforeChange), files, secureStorage };
  } catch (error) {
    debugLog(`The browser stores nothing: ${describeError(error)}`);
    storageRefused.value = true;
    return memoryStorage();
  }
}

/** Files stay where the first of them went: an update of the browser must not lose them. */
async function openFiles(system: WebFiles, database: DatabaseFiles): Promise<Files> {
  const inSystem = (await system.inUse()) || (!(await database.inUse()) && (await system.canWrite()));
  const files = inSystem ? system : database;
  // What can't be removed now is removed at a later start.
  await files.clearLeftovers().catch(() => {});
  return files;
}

function passes(check: () => void): boolean {
  try {
    check();
    return true;
  } catch {
    return false;
  }
}

/**
 * Asks the browser not to clear the app's data, and asks again once the app is installed. Chromium promises it to sites
 * that are much used or installed.
 */
export async function keepStorage(): Promise<void> {
  try {
    const isKept = (await navigator.storage.persisted()) || (await navigator.storage.persist());
    storageRisk.value = isKept || window.vunaHost ? undefined : riskOfTab();
    // Being the same function each time, it listens once.
    addEventListener('appinstalled', keepStorage);
  } catch {
    // Where nothing is stored there is nothing to keep.
  }
}

function riskOfTab(): typeof storageRisk.value {
  if (navigator.standalone !== undefined) return navigator.standalone ? undefined : 'weekAway';
  return 'onappinstalled' in window && matchMedia('(display-mode: browser)').matches ? 'fullDisk' : undefined;
}

function memoryStorage(): DeviceStorage {
  return {
    preferences: new StoredPreferences([], async () => {}),
    records: new MemoryRecords(),
    files: new MemoryFiles(),
    secureStorage: new MemorySecureStorage(),
  };
}
