import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { AppRelease } from '../../data/update/app_release.ts';
import { fetchNextVersion } from '../../platform/installed_app.ts';
import { openLink } from '../../platform/open_link.ts';

const browser = { fetchNextVersion, restart: () => location.reload(), openLink };

/** Gets the reader to a release: the next version of this page where there is one, else the release's download. */
export class UpdateOpener extends ChangeNotifier {
  private _busy = false;
  private _hasNextVersion: Promise<boolean>;

  constructor(
    private readonly _release: AppRelease,
    private readonly _device = browser,
  ) {
    super();
    // Ahead of the tap: browsers open a window only within a moment of it.
    this._hasNextVersion = this._look();
  }

  get busy(): boolean {
    return this._busy;
  }

  /** False when nothing opened. */
  async openUpdate(): Promise<boolean> {
    this._setBusy(true);
    const hasNextVersion = await this._hasNextVersion;
    if (this.disposed) return false;
    if (hasNextVersion) {
      this._device.restart();
      return true;
    }
    // The page's server may be a little behind the service, or was out of reach.
    this._hasNextVersion = this._look();
    this._setBusy(false);
    return this._device.openLink(this._release.downloadUrl.href);
  }

  private _look(): Promise<boolean> {
    return this._device.fetchNextVersion().catch((error: unknown) => {
      debugLog(`The next version did not come: ${describeError(error)}`);
      return false;
    });
  }

  private _setBusy(busy: boolean): void {
    this._busy = busy;
    this.notifyListeners();
  }
}
