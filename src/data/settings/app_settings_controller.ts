import { ChangeNotifier } from '../../common/change_notifier.ts';
import { asObject, decodeJson } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import { AppSettings } from './app_settings.ts';

const key = 'vuna.app_settings.v1';

/** Holds the app's settings and keeps them. */
export class AppSettingsController extends ChangeNotifier {
  private _settings = new AppSettings();
  private _loaded = false;

  constructor(private readonly _preferences: Preferences) {
    super();
  }

  get settings(): AppSettings {
    return this._settings;
  }

  /** Reads what is stored; later calls do nothing. */
  async load(): Promise<void> {
    if (this._loaded) return;
    this._loaded = true;
    this._settings = AppSettings.fromJson(asObject(decodeJson(this._preferences.getString(key))) ?? {});
    this.notifyListeners();
  }

  /** The new settings hold at once; the promise ends when they are stored and rejects when that failed. */
  async update(settings: AppSettings): Promise<void> {
    this._settings = settings;
    this.notifyListeners();
    await this._preferences.set(key, JSON.stringify(settings.toJson()));
  }
}
