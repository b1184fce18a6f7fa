/*
 * Puts the dictionary router, a dictionary file for tests and the opener of device storage on
 * `window`, within reach of browser tests.
 */
import { DictRouter } from '../../src/dict/dict_router.ts';
import { dictionaryFile } from '../../src/dict/testing/dictionaries_in_tests.ts';
import { openDeviceStorage } from '../../src/platform/storage/device_storage.ts';

const dictionaryTools = { DictRouter, dictionaryFile, openDeviceStorage };

declare global {
  interface Window {
    dictionaryTools: typeof dictionaryTools;
  }
}

window.dictionaryTools = dictionaryTools;
