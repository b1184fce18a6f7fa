import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError, logFailure } from '../../common/debug_log.ts';
import { requireObject } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import type { ReaderThemeColor } from './reader_options.ts';
import { ReaderSettings, type ReaderSettingsFields } from './reader_settings.ts';

const logNotStored = logFailure('Reader settings not stored');

const key = 'reader_settings';

/** Holds the reading preferences of the whole app and keeps them. */
export class ReaderSettingsController extends ChangeNotifier {
  private readonly _preferences: Preferences | undefined;
  private _settings: ReaderSettings;
  private _holds = 0;

  /** Without a store the settings last until the app closes. */
  constructor(preferences: Preferences | undefined, settings = new ReaderSettings()) {
    super();
    this._preferences = preferences;
    this._settings = settings;
  }

  get settings(): ReaderSettings {
    return this._settings;
  }

  get theme(): ReaderThemeColor {
    return this._settings.themeColor;
  }

  setTheme(themeColor: ReaderThemeColor): Promise<void> {
    return this.update(this._settings.copyWith({ themeColor }));
  }

  /** Takes what is stored, unless it can't be read. The store knows an update before it is written. */
  async load(): Promise<void> {
    if (!this._preferences) return;
    const text = this._preferences.getString(key);
    if (text !== undefined) {
      try {
        this._settings = ReaderSettings.fromJson(requireObject(JSON.parse(text)));
      } catch (error) {
        debugLog(`Stored reader settings ignored: ${describeError(error)}`);
      }
    }
    this.notifyListeners();
  }

  /** The new settings hold at once; the promise ends when they are stored and rejects when that failed. */
  async update(settings: ReaderSettings): Promise<void> {
    this._settings = settings;
    this.notifyListeners();
    if (this._holds === 0) await this._store();
  }

  /** An update for a control that doesn't wait: it builds on the settings of this moment, not on those it drew. */
  change(changes: Partial<ReaderSettingsFields>): void {
    this.update(this._settings.copyWith(changes)).catch(logNotStored);
  }

  /** For the length of a drag: nothing is stored until the returned function is called, and then only the newest. */
  holdStoring(): () => void {
    const before = this._settings;
    this._holds++;
    return () => {
      this._holds--;
      if (this._settings !== before) this._store().catch(logNotStored);
    };
  }

  private async _store(): Promise<void> {
    await this._preferences?.set(key, JSON.stringify(this._settings.toJson()));
  }
}
