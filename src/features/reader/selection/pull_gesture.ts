import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { clamp } from '../../../common/clamp.ts';
import type { Offset } from '../../../common/geometry.ts';
import { hapticClick } from '../../../platform/haptics.ts';
import { prefersReducedMotion } from '../../../ui/reduced_motion.ts';

/** So far a finger moves before it is clear what it means. */
const slop = 12;
const pullFactor = 0.62;
const largestPull = 120;
const armedFrom = 76;
const springTime = 280;

export interface PullHost {
  /** A page hangs on the finger, or is still turning. */
  isTurning(): boolean;
  isBookmarked(): boolean;
  onBegin(): void;
  /** Reports its failures itself. */
  toggleBookmark(): Promise<void> | undefined;
}

/** Pulling the page down to toggle its bookmark. Notifies at every step of the page. */
export class PullGesture extends ChangeNotifier {
  private _distance = 0;
  /** Where the finger came down, for as long as it may become a pull or is one. */
  private _origin: Offset | undefined;
  private _isPulling = false;
  private _savingTarget: boolean | undefined;
  private _frame: number | undefined;

  constructor(private readonly _host: PullHost) {
    super();
  }

  /** Of the page, which lags behind the finger. */
  get distance(): number {
    return this._distance;
  }

  get isArmed(): boolean {
    return this._distance >= armedFrom;
  }

  /** While a toggle is being saved: whether the page will have a bookmark. */
  get savingTarget(): boolean | undefined {
    return this._savingTarget;
  }

  /** A finger that may pull has come down. It catches a page that is springing back. */
  start(position: Offset): void {
    if (this._savingTarget !== undefined) return;
    this._stopSpring();
    this._origin = position;
  }

  move(position: Offset): void {
    if (!this._origin) return;
    const sideways = Math.abs(position.x - this._origin.x);
    const down = position.y - this._origin.y;
    if (!this._isPulling) {
      if (sideways > slop && sideways >= Math.abs(down)) return this.cancel();
      if (down <= slop || down <= sideways || this._host.isTurning()) return;
      this._isPulling = true;
      this._host.onBegin();
    }
    const wasArmed = this.isArmed;
    this._show(clamp(down * pullFactor, 0, largestPull));
    if (this.isArmed && !wasArmed) hapticClick();
  }

  async release(): Promise<void> {
    const commits = this._isPulling && this.isArmed;
    this.cancel();
    if (!commits) return;
    this._showSaving(!this._host.isBookmarked());
    try {
      await this._host.toggleBookmark();
    } finally {
      this._showSaving(undefined);
    }
  }

  cancel(): void {
    this._origin = undefined;
    this._isPulling = false;
    if (this._distance > 0 && this._frame === undefined) this._springBack();
  }

  override dispose(): void {
    this._stopSpring();
    super.dispose();
  }

  private _springBack(): void {
    const from = this._distance;
    const end = performance.now() + (prefersReducedMotion() ? 0 : springTime);
    const step = () => {
      const rest = Math.max(0, end - performance.now()) / springTime;
      this._frame = rest > 0 ? requestAnimationFrame(step) : undefined;
      this._show(from * rest ** 3);
    };
    this._frame = requestAnimationFrame(step);
  }

  private _stopSpring(): void {
    if (this._frame !== undefined) cancelAnimationFrame(this._frame);
    this._frame = undefined;
  }

  private _show(distance: number): void {
    this._distance = distance;
    this.notifyListeners();
  }

  private _showSaving(target: boolean | undefined): void {
    this._savingTarget = target;
    this.notifyListeners();
  }
}
