import { asObject, decodeJson } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';

const key = 'vuna.reading_guide.preferences.v1';

export const guideLevels = [1, 2, 3, 4, 5] as const;

const isLevel = (value: unknown): value is number => guideLevels.some((level) => level === value);

/** The language last chosen in the reading guide ("" for all), and the level chosen for each; one for the device. */
export class ReadingGuidePreferences {
  private _language = 'en';
  private readonly _levels = new Map<string, number>();

  constructor(private readonly _preferences: Preferences) {
    const stored = asObject(decodeJson(_preferences.getString(key)));
    if (typeof stored?.['language'] !== 'string') return;
    this._language = stored['language'];
    for (const [language, level] of Object.entries(asObject(stored['levels']) ?? {})) {
      if (isLevel(level)) this._levels.set(language, level);
    }
  }

  get language(): string {
    return this._language;
  }

  levelFor(language: string): number | undefined {
    return this._levels.get(language);
  }

  /** The choice holds at once, also when it can't be stored. */
  save(language: string, level: number | undefined): Promise<void> {
    if (level !== undefined && !isLevel(level)) throw new RangeError(`There is no level ${level}.`);
    this._language = language;
    this._levels.delete(language);
    if (level !== undefined) this._levels.set(language, level);
    return this._preferences.set(key, JSON.stringify({ language, levels: Object.fromEntries(this._levels) }));
  }
}
