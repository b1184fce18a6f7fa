import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { AppRelease } from '../../data/update/app_release.ts';
import { fetchNextVersion } from '../../platform/installed_app.ts';
import { openLink } from '../../platform/open_link.ts';

const browser = { fetchNextVersion, restart: () => location.reload(), openLink };

type NextVersion = 'ready' | 'none' | 'unknown';

/** For so many milliseconds no newer version is thought to have reached the page's server. */
const trust = 60_000;

/** Gets the reader to a release: the next version of this page where there is one, else the release's download. */
export class UpdateOpener extends ChangeNotifier {
  private _busy = false;
  private _nextVersion: Promise<NextVersion>;
  private _lookedAt = 0;

  constructor(
    private readonly _release: AppRelease,
    private readonly _device = browser,
  ) {
    super();
    // Ahead of the tap, since storing a version takes a while.
    this._nextVersion = this._look();
  }

  get busy(): boolean {
    return this._busy;
  }

  /** False when nothing opened. */
  async openUpdate(): Promise<boolean> {
    this._setBusy(true);
    const known = await this._nextVersion;
    // Safari opens a window only within the tap: where there was nothing a minute ago, no other look comes between.
    const isOld = performance.now() - this._lookedAt > trust;
    if (known === 'unknown' || (known === 'none' && isOld)) this._nextVersion = this._look();
    const nextVersion = await this._nextVersion;
    if (this.disposed) return false;
    if (nextVersion === 'ready') {
      this._device.restart();
      return true;
    }
    this._setBusy(false);
    return nextVersion === 'none' && this._device.openLink(this._release.downloadUrl.href);
  }

  private async _look(): Promise<NextVersion> {
    try {
      const isReady = await this._device.fetchNextVersion();
      this._lookedAt = performance.now();
      return isReady ? 'ready' : 'none';
    } catch (error) {
      debugLog(`The next version did not come: ${describeError(error)}`);
      return 'unknown';
    }
  }

  private _setBusy(busy: boolean): void {
    this._busy = busy;
    this.notifyListeners();
  }
}
