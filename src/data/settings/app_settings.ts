import type { Appearance } from '../../common/appearance.ts';
import type { JsonObject } from '../../common/json_values.ts';

/** A reading theme by its name. */
export type ReadingThemeName = 'white' | 'sepia' | 'green' | 'night';

/** What the reader chose for the whole app, beside the look of the pages. */
export class AppSettings {
  readonly appearance: Appearance = 'system';
  /** The reading theme to go back to when the dark appearance ends. */
  readonly lastNonNightTheme: Exclude<ReadingThemeName, 'night'> = 'white';
  readonly keepAwake: boolean = true;
  readonly allowLandscape: boolean = false;
  readonly tapLeftNext: boolean = false;
  readonly showStatusBar: boolean = true;
  /** Whether word cards ask the online service for the meaning in context. */
  readonly aiRefine: boolean = true;
  readonly shelfSort: string = 'default';

  constructor(fields: Partial<AppSettingsFields> = {}) {
    Object.assign(this, fields);
  }

  /** Takes what can be read; everything else keeps its default. */
  static fromJson(json: JsonObject): AppSettings {
    const allowed: Partial<Record<string, readonly unknown[]>> = {
      appearance: ['system', 'light', 'dark'],
      lastNonNightTheme: ['white', 'sepia', 'green'],
    };
    const defaults = Object.entries(new AppSettings());
    const readable = defaults.filter(([name, value]) => {
      const stored = json[name];
      return typeof stored === typeof value && (allowed[name]?.includes(stored) ?? true);
    });
    return new AppSettings(Object.fromEntries(readable.map(([name]) => [name, json[name]])));
  }

  toJson(): JsonObject {
    return Object.fromEntries(Object.entries(this));
  }

  copyWith(changes: Partial<AppSettingsFields>): AppSettings {
    return new AppSettings({ ...this, ...changes });
  }
}

export type AppSettingsFields = Omit<AppSettings, 'toJson' | 'copyWith'>;
