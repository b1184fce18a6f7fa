import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { AppRelease, AppReleaseCheck } from './app_release.ts';
import type { AppReleaseRepository } from './app_release_repository.ts';

const distributionChannels = { android: 'official', ios: 'app_store' } as const;

/** Lets the check at start happen once, also when the services are built again. */
export class AppUpdateOnce {
  static readonly process = new AppUpdateOnce();
  private _claimed = false;

  claim(): boolean {
    const isFirst = !this._claimed;
    this._claimed = true;
    return isFirst;
  }
}

export interface AppUpdateOptions {
  readonly platform: keyof typeof distributionChannels;
  readonly buildNumber: number;
  readonly releases: AppReleaseRepository;
  readonly once?: AppUpdateOnce;
}

/** Knows whether there is a newer build than the running one. */
export class AppUpdateController extends ChangeNotifier {
  private _pending: Promise<AppReleaseCheck> | undefined;
  private _lastCheck: AppReleaseCheck | undefined;

  constructor(private readonly _options: AppUpdateOptions) {
    super();
  }

  get supportsManualCheck(): boolean {
    return this._options.platform === 'android';
  }

  get checking(): boolean {
    return this._pending !== undefined;
  }

  /** The last one that succeeded. */
  get lastCheck(): AppReleaseCheck | undefined {
    return this._lastCheck;
  }

  /** Callers that come meanwhile share the request. */
  check(): Promise<AppReleaseCheck> {
    if (this._pending) return this._pending;
    const { releases, buildNumber, platform } = this._options;
    const pending = (this._pending = releases
      .fetch(buildNumber, distributionChannels[platform], platform)
      .then((check) => (this._lastCheck = check))
      .finally(() => {
        this._pending = undefined;
        this.notifyListeners();
      }));
    this.notifyListeners();
    return pending;
  }

  /** The release without which the app may not go on, if there is one. Other news waits until the reader asks. */
  async startupCheck(): Promise<AppRelease | undefined> {
    if (!(this._options.once ?? AppUpdateOnce.process).claim()) return undefined;
    try {
      const { forceUpdate, latest } = await this.check();
      return forceUpdate ? latest : undefined;
    } catch (error) {
      debugLog(`No word of new versions: ${describeError(error)}`);
      return undefined;
    }
  }
}
