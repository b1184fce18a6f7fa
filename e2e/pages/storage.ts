import { openDeviceStorage, storageRefused } from '../../src/platform/device_storage.ts';
import { storageCases } from '../../src/platform/testing/storage_cases.ts';

declare global {
  interface Window {
    runStorageCase(index: number): Promise<unknown>;
  }
}

window.runStorageCase = async (index) => {
  const device = await openDeviceStorage();
  if (storageRefused.value) throw new Error('The browser refused to store.');
  return storageCases[index]!.run(device, () => openDeviceStorage());
};
