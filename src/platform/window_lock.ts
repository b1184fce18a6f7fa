import { ChangeNotifier } from '../common/change_notifier.ts';
import { StateError } from '../common/errors.ts';

const name = 'vuna.data';
/** What the window that has the data gets to finish its writes. */
const notice = 1000;

/** One window at a time may write the app's data. Told when another window has taken it over. */
export class WindowLock extends ChangeNotifier {
  private _held = false;

  /** `_finishWrites` runs when another window is about to take over. */
  constructor(private readonly _finishWrites: () => void) {
    super();
  }

  get held(): boolean {
    return this._held;
  }

  /** Called before every write. */
  readonly assertHeld = (): void => {
    if (!this._held) throw new StateError('Vuna 已在另一个窗口打开');
  };

  /** Asks for up to a second, as a page that is being reloaded may still be letting go. */
  async claim(): Promise<boolean> {
    for (let attempt = 0; attempt < 20; attempt++) {
      if (await this._request({ ifAvailable: true })) return true;
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    return false;
  }

  async takeOver(): Promise<void> {
    new BroadcastChannel(name).postMessage('finish');
    await new Promise((resolve) => setTimeout(resolve, notice));
    await this._request({ steal: true });
  }

  private _request(options: LockOptions): Promise<boolean> {
    return new Promise((resolve) => {
      const answer = (held: boolean) => {
        if (held !== this._held) {
          this._held = held;
          this.notifyListeners();
        }
        resolve(held);
      };
      // Without locks, as where nothing may be stored, there is nothing to protect.
      if (!('locks' in navigator)) return answer(true);
      navigator.locks
        .request(name, options, (lock) => {
          answer(lock !== null);
          return lock && this._keep();
        })
        .catch((error: DOMException) => answer(error.name === 'SecurityError'));
    });
  }

  /** Until the page ends or another window takes over. Only here: where nothing may be stored, channels are refused too. */
  private _keep(): Promise<void> {
    new BroadcastChannel(name).onmessage = () => {
      if (this._held) this._finishWrites();
    };
    // Safari brings back a page as it was left, but without its lock: another window may have written since.
    addEventListener('pageshow', ({ persisted }) => {
      if (!persisted) return;
      this._held = false;
      location.reload();
    });
    return new Promise(() => {});
  }
}
