import { logFailure } from '../../../common/debug_log.ts';
import { hostChannel, unlessMissing } from '../../../platform/host_channel.ts';

/** The bars that a native app keeps on the screen; none named: the page reaches under all of them. */
export type SystemMode = 'edgeToEdge' | readonly ('top' | 'bottom')[];

export interface SystemBars {
  /** None on any other system, and in a browser. */
  androidSdk(): Promise<number | undefined>;
  setSystemMode(mode: SystemMode): Promise<unknown>;
  /** Null: as the host likes. */
  setStatusBarVisible(visible: boolean | null): Promise<unknown>;
}

const ask = (channel: string, method: string, args?: unknown) =>
  unlessMissing(hostChannel(channel).invoke(method, args)).catch(logFailure('Reader status bar'));

/** A browser answers the status bar's part alone, by filling the screen. */
const hostBars: SystemBars = {
  async androidSdk() {
    const level = await ask('vuna/system_mode', 'androidSdk');
    return typeof level === 'number' ? level : undefined;
  },
  setSystemMode: (mode) => ask('vuna/system_mode', 'setSystemMode', { mode }),
  setStatusBarVisible: (visible) => ask('vuna/reader_system_ui', 'setStatusBarVisible', { visible }),
};

/** The system's bars while a book is open. */
export class ReaderSystemUi {
  private _active = false;
  private _showStatusBar = true;
  private _chromeShown = false;
  private _sdkInt: number | undefined;
  private _lastMode: SystemMode | undefined;
  private _lastStatusBarSent: boolean | undefined;

  constructor(private readonly _bars: SystemBars = hostBars) {}

  async enter(): Promise<void> {
    this._active = true;
    await this._apply();
    this._sdkInt = await this._bars.androidSdk();
    await this._apply();
  }

  async setChromeVisible(isVisible: boolean): Promise<void> {
    this._chromeShown = isVisible;
    await this._apply();
  }

  async setStatusBarVisible(isVisible: boolean): Promise<void> {
    this._showStatusBar = isVisible;
    await this._apply();
  }

  async leave(): Promise<void> {
    this._active = false;
    await this._bars.setSystemMode((this._sdkInt ?? 0) < 29 ? ['top', 'bottom'] : 'edgeToEdge');
    await this._bars.setStatusBarVisible(null);
  }

  private get _mode(): SystemMode {
    // From Android 15 on an app has no choice.
    if (this._sdkInt === undefined || this._sdkInt >= 35) return 'edgeToEdge';
    return [...(this._showStatusBar ? ['top' as const] : []), ...(this._chromeShown ? ['bottom' as const] : [])];
  }

  private async _apply(): Promise<void> {
    if (!this._active) return;
    const mode = this._mode;
    const isNewMode = String(mode) !== String(this._lastMode);
    this._lastMode = mode;
    if (isNewMode) await this._bars.setSystemMode(mode);
    // A new mode makes the host forget the wish.
    if (!this._active || (!isNewMode && this._lastStatusBarSent === this._showStatusBar)) return;
    this._lastStatusBarSent = this._showStatusBar;
    await this._bars.setStatusBarVisible(this._showStatusBar);
  }
}
