import type { Appearance } from '../../common/appearance.ts';
import type { ReadingThemeName } from './app_settings.ts';
import type { AppSettingsController } from './app_settings_controller.ts';

/** The look of the book pages, as far as it goes with the app's. */
export interface ReadingTheme {
  readonly theme: ReadingThemeName;
  setTheme(theme: ReadingThemeName): Promise<void>;
}

/** Keeps the app's dark appearance and the night theme of the book pages together. */
export const AppearanceSync = {
  /** The reader chose another theme for the pages; the app follows into the dark and out of it. */
  async onReaderThemeChanged(
    controller: AppSettingsController,
    previous: ReadingThemeName,
    next: ReadingThemeName,
  ): Promise<void> {
    const { settings } = controller;
    const day = next === 'night' ? previous : next;
    const lastNonNightTheme = day === 'night' ? settings.lastNonNightTheme : day;
    const appearance = next === 'night' ? 'dark' : settings.appearance === 'dark' ? 'light' : settings.appearance;
    if (lastNonNightTheme === settings.lastNonNightTheme && appearance === settings.appearance) return;
    await controller.update(settings.copyWith({ lastNonNightTheme, appearance }));
  },

  /** The reader chose the app's appearance; the pages follow. */
  async setAppearance(controller: AppSettingsController, appearance: Appearance, reading: ReadingTheme): Promise<void> {
    const { settings } = controller;
    const { theme } = reading;
    const lastNonNightTheme = theme === 'night' ? settings.lastNonNightTheme : theme;
    const leavesNight = theme === 'night' && settings.appearance === 'dark';
    const next = appearance === 'dark' ? 'night' : leavesNight ? lastNonNightTheme : theme;
    // Both change before either is stored: the next choice may come sooner than the disk's answer.
    await Promise.all([
      next !== theme && reading.setTheme(next),
      controller.update(settings.copyWith({ appearance, lastNonNightTheme })),
    ]);
  },
};
