import { clamp } from '../../../common/clamp.ts';
import type { FrameClock } from '../turn/frame_animation.ts';

/** What is left of a throw's speed after a second. */
const friction = 0.135;
/** Draws the flow back to its end. The damping is a little more than what would make it swing. */
const stiffness = 200;
const damping = 2.2 * Math.sqrt(stiffness);
/** Slower than this, in pixels a second, and as near to the end, in pixels, it has come to rest. */
const restSpeed = 8;
const restDistance = 0.5;
/** In milliseconds. */
const step = 4;
const longestFrame = 64;

export interface ScrollRoom {
  /** The greatest offset; beyond it and below 0 the flow only stretches. */
  readonly end: number;
  /** Of the view. */
  readonly height: number;
}

/** Moves a flow as phones do: under the finger, on by itself after a throw, and back from beyond its ends. */
export class ScrollMotion {
  private _offset = 0;
  private _speed = 0;
  private _frame: number | undefined;
  private _isHeld = false;

  constructor(
    private readonly _clock: FrameClock,
    private readonly _room: () => ScrollRoom,
    private readonly _onMoved: () => void,
  ) {}

  get offset(): number {
    return this._offset;
  }

  get isMoving(): boolean {
    return this._isHeld || this._frame !== undefined;
  }

  get isHeld(): boolean {
    return this._isHeld;
  }

  /** How far the flow is pulled beyond one of its ends: below 0 at its start. */
  get overscroll(): number {
    return this._offset - clamp(this._offset, 0, this._room().end);
  }

  /** A finger takes hold. */
  hold(): void {
    this._stop();
    this._isHeld = true;
  }

  /** Beyond an end the flow follows less and less. */
  dragBy(distance: number): void {
    if (!this._isHeld) return;
    const { overscroll } = this;
    const isOutwards = overscroll * distance > 0;
    const stretched = Math.min(Math.abs(overscroll) / Math.max(this._room().height, 1), 1);
    this._offset += isOutwards ? distance * 0.52 * (1 - stretched) ** 2 : distance;
    this._onMoved();
  }

  /** In pixels a second. */
  release(speed: number): void {
    if (!this._isHeld) return;
    this._isHeld = false;
    this._speed = speed;
    this._run();
  }

  /** A wheel's step: it never stretches the flow. */
  scrollBy(distance: number): void {
    this._stop();
    this._offset = clamp(this._offset + distance, 0, this._room().end);
    this._onMoved();
  }

  /** At once, whatever moves the flow. */
  jumpTo(offset: number): void {
    this._stop();
    this._offset = offset;
  }

  dispose(): void {
    this._stop();
  }

  private _stop(): void {
    if (this._frame !== undefined) this._clock.cancel(this._frame);
    this._frame = undefined;
    this._isHeld = false;
    this._speed = 0;
  }

  private _run(): void {
    if (this._isAtRest) {
      this._onMoved();
      return;
    }
    let last: number | undefined;
    const frame = (time: number) => {
      const elapsed = Math.min(last === undefined ? 16 : time - last, longestFrame);
      last = time;
      for (let left = elapsed; left > 0; left -= step) this._advance(Math.min(left, step) / 1000);
      const isOver = this._isAtRest;
      if (isOver) this._offset -= this.overscroll;
      this._frame = isOver ? undefined : this._clock.request(frame);
      this._onMoved();
    };
    this._frame = this._clock.request(frame);
  }

  private _advance(seconds: number): void {
    const { overscroll } = this;
    if (overscroll === 0) this._speed *= friction ** seconds;
    else this._speed -= (stiffness * overscroll + damping * this._speed) * seconds;
    this._offset += this._speed * seconds;
  }

  private get _isAtRest(): boolean {
    return Math.abs(this._speed) < restSpeed && Math.abs(this.overscroll) < restDistance;
  }
}
