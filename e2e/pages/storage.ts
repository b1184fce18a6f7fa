import { openDeviceStorage, storageRefused } from '../../src/platform/storage/device_storage.ts';
import { storageCases } from '../../src/platform/testing/storage_cases.ts';
import { WindowLock } from '../../src/platform/window_lock.ts';

const tools = { openDeviceStorage, storageCases, storageRefused, WindowLock };

declare global {
  interface Window {
    storageTools: typeof tools;
  }
}

window.storageTools = tools;
