/*
 * Checks how the interface language is picked from the system's and how a reader's choice is kept.
 */
import { expect, test } from 'vitest';
import { StoredPreferences } from '../platform/storage/stored_preferences.ts';
import { AppLanguageController, systemLanguage } from './app_language_controller.ts';

// Only the first locale counts: Japanese before Chinese gives English, as does an empty list.
test.each([
  [['zh-Hant-TW', 'en'], 'chinese'],
  [['zh'], 'chinese'],
  [['ja-JP', 'zh-CN'], 'english'],
  [[], 'english'],
])('a system that prefers %j speaks %s', (locales, language) => {
  expect(systemLanguage(locales)).toBe(language);
});

test('a choice outlives the app, and one that can’t be stored still holds until it ends', async () => {
  const preferences = new StoredPreferences([], async () => {});
  const controller = new AppLanguageController(preferences, 'chinese');
  await controller.choose('english');
  // A second controller on the same preferences plays the next start; the stored choice beats the
  // system's Chinese.
  expect(new AppLanguageController(preferences, 'chinese').appLanguage).toBe('english');

  const full = new StoredPreferences([], async () => {
    throw new Error('The device is full.');
  });
  const unstored = new AppLanguageController(full, 'chinese');
  await expect(unstored.choose('english')).rejects.toThrow();
  // The language changes before storing is tried, so it holds although choose rejected.
  expect(unstored.tr('重试', 'Retry')).toBe('Retry');
});
