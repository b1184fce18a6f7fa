import type { Offset } from '../../../../common/geometry.ts';

const longestGroup = 3;

/** Groups taps into single, double and triple ones, and tells of a group once no further tap can join it. */
export class TapCounter {
  /** Taps of one group are less than this many milliseconds apart. */
  private readonly _window: number;
  /** Largest distance between two taps of one group. */
  private readonly _slop: number;
  private readonly _onSettled: (count: number, position: Offset) => void;
  private _last: { readonly count: number; readonly time: number; readonly position: Offset } | undefined;
  private _timer: ReturnType<typeof setTimeout> | undefined;

  constructor(window: number, slop: number, onSettled: (count: number, position: Offset) => void) {
    this._window = window;
    this._slop = slop;
    this._onSettled = onSettled;
  }

  /** `time` is the pointer event's time stamp in milliseconds. */
  tap(position: Offset, time: number): void {
    clearTimeout(this._timer);
    const last = this._last;
    const joins =
      last !== undefined &&
      last.count < longestGroup &&
      time - last.time < this._window &&
      Math.hypot(position.x - last.position.x, position.y - last.position.y) <= this._slop;
    const count = joins ? last.count + 1 : 1;
    this._last = { count, time, position };
    this._timer = setTimeout(() => {
      this._last = undefined;
      this._onSettled(count, position);
    }, this._window);
  }

  /** Forgets the group; nobody is told of it. */
  cancel(): void {
    clearTimeout(this._timer);
    this._last = undefined;
  }
}
