import { clamp } from '../../../common/clamp.ts';
import type { Offset, Size } from '../../../common/geometry.ts';
import { CurlGeometry } from './curl_geometry.ts';
import { FrameAnimation, type FrameClock } from './frame_animation.ts';

const longestCatch = 160;
const shortestCatch = 16;

function between(from: Offset, to: Offset, t: number): Offset {
  return { x: from.x + (to.x - from.x) * t, y: from.y + (to.y - from.y) * t };
}

/** Lets the paper's edge catch up with a finger that went down far from it, instead of leaping there. */
export class GripCatch {
  private readonly _animation: FrameAnimation;
  private _origin: Offset = { x: 0, y: 0 };

  constructor(clock: FrameClock, onTick: () => void) {
    this._animation = new FrameAnimation(clock, onTick);
  }

  begin(origin: Offset, finger: Offset, width: number): void {
    this._origin = origin;
    const distance = Math.hypot(finger.x - origin.x, finger.y - origin.y);
    const duration = Math.min(Math.round((distance * longestCatch) / width), longestCatch);
    if (duration > shortestCatch) this._animation.run(duration);
  }

  /** Where the edge is on its way to the finger. */
  towards(finger: Offset): Offset {
    return this._animation.running ? between(this._origin, finger, this._animation.value) : finger;
  }

  stop(): void {
    this._animation.stop();
  }
}

/** What carries the paper in a curl: first the finger, then the animation that ends the turn. */
export interface CurlGrip {
  readonly geometry: CurlGeometry;
  /** The finger is here now. */
  follow(finger: Offset): void;
  /** Prepares `animate`: the page is turned over, or falls back. */
  release(commits: boolean): void;
  animate(t: number): void;
}

/** The grip on a single page, whose far edge is free. */
export class PageGrip implements CurlGrip {
  private _caught = false;
  private _corner: Offset;
  private _finger: Offset;
  private _from: Offset;
  private _to: Offset;

  constructor(
    private readonly _size: Size,
    private readonly _start: Offset,
    /** The page comes back from beyond the left edge. */
    private readonly _backward: boolean,
    private readonly _catch: GripCatch,
  ) {
    this._corner = { x: _size.width, y: _start.y };
    this._finger = { x: _backward ? -_size.width : _size.width, y: _start.y };
    this._from = this._to = this._finger;
  }

  get geometry(): CurlGeometry {
    return CurlGeometry.fromCornerFinger(this._backward, this._corner, this._finger, this._size);
  }

  follow(finger: Offset): void {
    const { width, height } = this._size;
    if (!this._caught) {
      this._caught = true;
      this._catch.begin(this._finger, finger, width);
    }
    if (this._backward && finger.x <= 0) {
      this._catch.stop();
      const y = clamp(finger.y, 0, height);
      this._corner = { x: width, y };
      this._finger = { x: -width, y };
      return;
    }
    if (!this._backward && finger.x >= width) this._catch.stop();
    const curl = CurlGeometry.drag(this._catch.towards(finger), this._size, this._start);
    this._corner = curl.corner;
    this._finger = curl.finger;
  }

  release(commits: boolean): void {
    this._from = this._finger;
    this._to = CurlGeometry.animTarget(this._backward, commits, this._corner, this._size.width);
  }

  animate(t: number): void {
    this._finger = between(this._from, this._to, t);
  }
}

/** The grip on a leaf that is bound at the spine of a spread. Keeps its place as seen from the spine outwards. */
export class LeafGrip implements CurlGrip {
  private _caught = false;
  private _grip: Offset;
  private _from: Offset;
  private _to: Offset;

  constructor(
    private readonly _size: Size,
    private readonly _start: Offset,
    private readonly _spineX: number,
    /** 1 when the leaf lies right of the spine, -1 when left. */
    private readonly _side: 1 | -1,
    private readonly _catch: GripCatch,
  ) {
    this._grip = this._from = this._to = { x: _size.width, y: _start.y };
  }

  get geometry(): CurlGeometry {
    return CurlGeometry.spreadDrag(this._grip, this._size, this._start.y);
  }

  follow(finger: Offset): void {
    const { width, height } = this._size;
    if (!this._caught) {
      this._caught = true;
      const edge = { x: this._spineX + this._side * width, y: this._start.y };
      this._catch.begin(edge, finger, 2 * width);
    }
    const seen = this._catch.towards(finger);
    this._grip = {
      x: clamp(this._side * (seen.x - this._spineX), -width, width),
      y: clamp(seen.y, 0, height),
    };
  }

  release(commits: boolean): void {
    this._from = this._grip;
    this._to = { x: commits ? -this._size.width : this._size.width, y: this._grip.y };
  }

  animate(t: number): void {
    this._grip = between(this._from, this._to, t);
  }
}
