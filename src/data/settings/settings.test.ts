/*
 * Checks that app settings and answered prompts reach the device's stored preferences and are read
 * back, and that the app's appearance and the reading theme follow each other. A test makes its
 * own `FakeDevice`, and `device.restart()` gives the next run of the app, so a value seen after it
 * must have come from the store and not from memory. The theme tests change one side through
 * `AppearanceSync` and then look at the other.
 */
import { expect, test } from 'vitest';
import type { Appearance } from '../../common/appearance.ts';
import { ReaderSettingsController } from '../../engine/settings/reader_settings_controller.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import type { ReadingThemeName } from './app_settings.ts';
import { AppSettings } from './app_settings.ts';
import { AppSettingsController } from './app_settings_controller.ts';
import { AppearanceSync } from './appearance_sync.ts';
import { PromptStore } from './prompt_store.ts';

/**
 * Loads before handing the controller over, so that a test sees what the device has stored.
 */
async function settingsOn(device: FakeDevice): Promise<AppSettingsController> {
  const controller = new AppSettingsController(device.preferences);
  await controller.load();
  return controller;
}

test('settings survive a restart, and what can’t be read falls back alone', async () => {
  const device = new FakeDevice();
  const controller = await settingsOn(device);
  const settings = new AppSettings({ shelfSort: 'title', keepAwake: false, appearance: 'light' });
  await controller.update(settings);
  expect((await settingsOn(device.restart())).settings).toEqual(settings);

  // Three values here are refused and two are kept. 'night' is a real theme name, yet it can't
  // stand as the last theme that isn't night.
  const damaged = {
    keepAwake: 'no',
    appearance: 'blue',
    lastNonNightTheme: 'night',
    aiRefine: false,
    shelfSort: 'title',
  };
  // Written straight into the store, past the controller, which leaves the reading of it as the
  // only thing under test.
  device.stored.preferences.set('vuna.app_settings.v1', JSON.stringify(damaged));
  const read = (await settingsOn(device.restart())).settings;
  expect(read).toEqual(new AppSettings({ aiRefine: false, shelfSort: 'title' }));
});

// The columns are the appearance before, the theme left, the theme chosen, the appearance after
// and the day theme remembered. In the last row both themes are 'night', so there is no day theme
// to learn and 'white' is expected.
test.each<[Appearance, ReadingThemeName, ReadingThemeName, Appearance, string]>([
  ['system', 'sepia', 'night', 'dark', 'sepia'],
  ['dark', 'night', 'green', 'light', 'green'],
  ['system', 'white', 'green', 'system', 'green'],
  ['light', 'night', 'night', 'dark', 'white'],
])('in %s, pages going from %s to %s make the app %s', async (appearance, from, to, expected, day) => {
  const controller = await settingsOn(new FakeDevice());
  await controller.update(new AppSettings({ appearance }));
  await AppearanceSync.onReaderThemeChanged(controller, from, to);
  expect(controller.settings).toMatchObject({ appearance: expected, lastNonNightTheme: day });
});

test('the pages go dark with the app and come back to their last day', async () => {
  const controller = await settingsOn(new FakeDevice());
  const pages = new ReaderSettingsController(undefined);
  await pages.setTheme('green');
  const seen: ReadingThemeName[] = [];
  // 'dark' comes twice on purpose: the second time the pages are already at 'night', and that must
  // not replace 'green' as the theme to come back to.
  for (const appearance of ['dark', 'dark', 'system', 'light'] as const) {
    await AppearanceSync.setAppearance(controller, appearance, pages);
    seen.push(pages.theme);
  }
  expect(seen).toEqual(['night', 'night', 'green', 'green']);

  // Night chosen for the pages alone is not the app's to undo.
  await pages.setTheme('night');
  await AppearanceSync.setAppearance(controller, 'system', pages);
  expect(pages.theme).toBe('night');
});

test('of two choices in quick succession the last holds, for app and pages', async () => {
  const device = new FakeDevice();
  const controller = await settingsOn(device);
  const pages = new ReaderSettingsController(device.preferences);
  // The second choice is made before the first has settled, so a slow first write must not land on
  // top of it.
  await Promise.all([
    AppearanceSync.setAppearance(controller, 'dark', pages),
    AppearanceSync.setAppearance(controller, 'light', pages),
  ]);
  expect([controller.settings.appearance, pages.theme]).toEqual(['light', 'white']);
});

test('a question is asked once, until the book is begun again', async () => {
  const device = new FakeDevice();
  const prompts = new PromptStore(device.preferences);
  await prompts.dismissDictPrompt('fr');
  // Both marks are made at once on one store; neither may be lost to the other's write.
  await Promise.all([prompts.markRatingPrompted('7'), prompts.markFinishedPrompted('7')]);
  await prompts.clearFinishedPrompted('7');
  // Taken after the first clearing. Clearing the same book again and marking an empty id change
  // nothing, so neither may move the revision.
  const { revision } = prompts;
  await prompts.clearFinishedPrompted('7');
  await prompts.markRatingPrompted('');
  expect(prompts.revision).toBe(revision);

  const later = new PromptStore(device.restart().preferences);
  await later.load();
  expect([later.isDictPromptDismissed('fr'), later.isDictPromptDismissed('es')]).toEqual([true, false]);
  expect([...later.ratingPrompted]).toEqual(['7']);
  // Looks at the stored text itself, to show that the clearing was saved too.
  expect(device.stored.preferences.get('vuna.prompts.v1')).toContain('"finishedPrompted":[]');
});
