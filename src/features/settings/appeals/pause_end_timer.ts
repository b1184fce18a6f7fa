import type { TranslationPolicyStatus } from '../../../data/translate/translation_policy_repository.ts';
import { appLifecycle } from '../../../platform/app_lifecycle.ts';

/** Asked to wait any longer, browsers don't wait at all. */
const longestWait = 2 ** 31 - 1;

/** Tells once when a pause should be over, also where the phone has stopped all timers meanwhile. */
export class PauseEndTimer {
  private _timer: ReturnType<typeof setTimeout> | undefined;
  private _due = Infinity;

  constructor(private readonly _onEnd: () => void) {
    appLifecycle.addListener(this._onLifecycle);
  }

  /** The length is the service's word: the device's clock may be wrong. */
  arm({ paused, restriction, serverTime }: TranslationPolicyStatus): void {
    this._cancel();
    const resumeAt = restriction?.resumeAt;
    if (!paused || !resumeAt || !serverTime || resumeAt <= serverTime) return;
    const wait = resumeAt.getTime() - serverTime.getTime() + 1000;
    this._due = Date.now() + wait;
    if (wait <= longestWait) this._timer = setTimeout(this._end, wait);
  }

  dispose(): void {
    this._cancel();
    appLifecycle.removeListener(this._onLifecycle);
  }

  private _cancel(): void {
    clearTimeout(this._timer);
    this._due = Infinity;
  }

  private readonly _end = (): void => {
    this._cancel();
    this._onEnd();
  };

  private readonly _onLifecycle = (): void => {
    if (appLifecycle.value === 'resumed' && Date.now() >= this._due) this._end();
  };
}
