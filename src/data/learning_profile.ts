import { ChangeNotifier } from '../common/change_notifier.ts';
import { debugLog, describeError } from '../common/debug_log.ts';
import type { JsonObject } from '../common/json_values.ts';
import { asInt, asObject, decodeJson, textForm } from '../common/json_values.ts';
import type { Preferences } from '../platform/storage/preferences.ts';

const key = 'vuna.learning.v1';

type Levels = ReadonlyMap<string, number>;

export interface LearningProfileChanges {
  readonly languages?: readonly string[];
  readonly levels?: Levels;
  /** The level of the current language. */
  readonly level?: number;
  readonly clearLevel?: boolean;
  readonly skipped?: boolean;
}

/** Which languages the reader learns, and how far they are. One for the device, whoever is signed in. */
export class LearningProfile extends ChangeNotifier {
  private _currentLang: string | undefined;
  private _languages: readonly string[] = [];
  private _levels: Levels = new Map();
  private _skipped = false;
  private _onboarded = false;
  private _loaded = false;

  constructor(private readonly _preferences: Preferences) {
    super();
  }

  get loaded(): boolean {
    return this._loaded;
  }

  /** The language learned now. */
  get currentLang(): string | undefined {
    return this._currentLang;
  }

  get current(): string {
    return this._currentLang ?? 'en';
  }

  get languages(): readonly string[] {
    return this._languages;
  }

  get levels(): Levels {
    return this._levels;
  }

  /** The level of the current language; none when it wasn't chosen. */
  get level(): number | undefined {
    return this._currentLang === undefined ? undefined : this._levels.get(this._currentLang);
  }

  /** The first questions were waved away. */
  get skipped(): boolean {
    return this._skipped;
  }

  /** The first questions were answered or waved away. */
  get onboarded(): boolean {
    return this._onboarded;
  }

  levelFor(language: string): number | undefined {
    return this._levels.get(language);
  }

  /** Reads what is stored; later calls do nothing. */
  async load(): Promise<void> {
    if (this._loaded) return;
    this._loaded = true;
    this._read(asObject(decodeJson(this._preferences.getString(key))) ?? {});
    this.notifyListeners();
  }

  /** The new profile holds at once, also when it could not be stored. */
  async save(currentLang: string | undefined, changes: LearningProfileChanges = {}): Promise<void> {
    await this.load();
    const {
      languages = this._languages,
      levels = this._levels,
      level,
      clearLevel = false,
      skipped = this._skipped,
    } = changes;
    const isNew = currentLang !== undefined && !languages.includes(currentLang);
    const nextLevels = new Map(levels);
    if (currentLang !== undefined && clearLevel) nextLevels.delete(currentLang);
    else if (currentLang !== undefined && level !== undefined) nextLevels.set(currentLang, level);
    this._currentLang = currentLang;
    this._languages = isNew ? [...languages, currentLang] : [...languages];
    this._levels = nextLevels;
    this._skipped = skipped;
    this._onboarded = true;
    this.notifyListeners();
    await this._preferences
      .set(key, JSON.stringify(this._toJson()))
      .catch((error: unknown) => debugLog(describeError(error)));
  }

  /** The older form knows one language with one level. */
  private _read(json: JsonObject): void {
    const current = json['current'] ?? json['lang'];
    this._skipped = json['skipped'] === true;
    this._currentLang = typeof current === 'string' && current !== '' ? current : undefined;
    const languages = Array.isArray(json['languages']) ? json['languages'] : [];
    this._languages = languages.map((language) => textForm(language).trim()).filter((language) => language !== '');
    if (this._languages.length === 0 && this._currentLang !== undefined) this._languages = [this._currentLang];
    const levels = Object.entries(asObject(json['levels']) ?? {}).map(
      ([lang, level]) => [lang.trim(), asInt(level)] as const,
    );
    this._levels = new Map(levels.filter(([language, level]) => language !== '' && level > 0));
    const level = asInt(json['level']);
    if (this._currentLang !== undefined && level > 0 && this.level === undefined) {
      this._levels = new Map(this._levels).set(this._currentLang, level);
    }
    const hasAnswers = this._currentLang !== undefined && (this._skipped || this._languages.length > 0);
    this._onboarded = json['onboarded'] === true || this._skipped || hasAnswers;
  }

  private _toJson(): JsonObject {
    const currentLang = this._currentLang ?? null;
    return {
      lang: currentLang,
      level: this.level ?? null,
      skipped: this._skipped,
      languages: this._languages,
      levels: Object.fromEntries(this._levels),
      current: currentLang,
      onboarded: this._onboarded,
    };
  }
}
