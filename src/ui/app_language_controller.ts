import { type AppLanguage, appLanguageLocales, type LanguageContext } from '../common/app_language.ts';
import { ChangeNotifier } from '../common/change_notifier.ts';
import type { Preferences } from '../platform/storage/preferences.ts';

const preferenceKey = 'vuna.interface_language.v1';

/** Any Chinese is Chinese, everything else English. */
export function systemLanguage(locales: readonly string[] = navigator.languages): AppLanguage {
  return /^zh\b/i.test(locales[0] ?? '') ? 'chinese' : 'english';
}

/** The interface language: the reader's choice, else the system's. */
export class AppLanguageController extends ChangeNotifier implements LanguageContext {
  private readonly _preferences: Preferences | undefined;
  private _language: AppLanguage;

  /** Without preferences a choice holds until the app is closed. */
  constructor(preferences: Preferences | undefined, system: AppLanguage = systemLanguage()) {
    super();
    this._preferences = preferences;
    const stored = preferences?.getString(preferenceKey);
    this._language = stored === 'chinese' || stored === 'english' ? stored : system;
  }

  get appLanguage(): AppLanguage {
    return this._language;
  }

  get isEnglish(): boolean {
    return this._language === 'english';
  }

  get locale(): string {
    return appLanguageLocales[this._language];
  }

  readonly tr = (chinese: string, english: string): string => (this.isEnglish ? english : chinese);

  /** The language changes at once; rejects when the choice could not be stored. */
  async choose(language: AppLanguage): Promise<void> {
    if (language !== this._language) {
      this._language = language;
      this.notifyListeners();
    }
    if (!this._preferences) throw new Error('Preferences are not available.');
    await this._preferences.set(preferenceKey, language);
  }
}
