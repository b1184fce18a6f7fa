import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { StateError } from '../../common/errors.ts';
import { asObject, decodeJson } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import { PolicyVersions } from './policy_versions.ts';

const preferenceKey = 'vuna.privacy_consent.v1';

/** Whether the reader has accepted the privacy policy and the terms, and which versions. Nothing goes online before. */
export class PrivacyConsentController extends ChangeNotifier {
  private _accepted: PolicyVersions | undefined;
  private _storing = false;

  constructor(
    private readonly _preferences: Preferences,
    /** What this build asks to be accepted. */
    private readonly _required: PolicyVersions,
    private readonly _now: () => Date = () => new Date(),
  ) {
    super();
    this._accepted = this._read();
  }

  /** True while the online features may be used. */
  get given(): boolean {
    return this._accepted?.covers(this._required) ?? false;
  }

  /** Something was accepted once, but the agreements have changed since. */
  get outdated(): boolean {
    return this._accepted !== undefined && !this.given;
  }

  get acceptedVersions(): PolicyVersions | undefined {
    return this.given ? this._accepted : undefined;
  }

  /** Holds for this run even when it can't be stored; false then. */
  async accept(): Promise<boolean> {
    const accepted = this._accepted?.newest(this._required) ?? this._required;
    this._set(accepted);
    try {
      await this._store(accepted);
      return true;
    } catch (error) {
      debugLog(`The consent was not stored: ${describeError(error)}`);
      return false;
    }
  }

  /** Records the acceptance of newer versions that the service asked for; what can't be stored doesn't count. */
  async acceptUpdated(versions: PolicyVersions): Promise<void> {
    if (this._storing) throw new StateError('Policy confirmation in progress');
    this._storing = true;
    try {
      const accepted = this._accepted?.newest(versions) ?? versions;
      await this._store(accepted);
      this._set(accepted);
    } finally {
      this._storing = false;
    }
  }

  private _set(accepted: PolicyVersions): void {
    this._accepted = accepted;
    this.notifyListeners();
  }

  private _store({ privacy, terms }: PolicyVersions): Promise<void> {
    const record = { privacy, terms, acceptedAt: this._now().toISOString() };
    return this._preferences.set(preferenceKey, JSON.stringify(record));
  }

  private _read(): PolicyVersions | undefined {
    const { privacy, terms } = asObject(decodeJson(this._preferences.getString(preferenceKey))) ?? {};
    if (typeof privacy !== 'string' || typeof terms !== 'string') return undefined;
    const versions = new PolicyVersions(privacy, terms);
    return versions.valid ? versions : undefined;
  }
}
