import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { clamp } from '../../../common/clamp.ts';
import type { Offset } from '../../../common/geometry.ts';
import type { PageMode } from '../../settings/reader_options.ts';
import type { CurlGeometry } from './curl_geometry.ts';
import { type CurlGrip, GripCatch, LeafGrip, PageGrip } from './curl_grip.ts';
import { FrameAnimation, type FrameClock } from './frame_animation.ts';

export type TurnPhase = 'idle' | 'dragging' | 'animating';
export type TurnDirection = 'next' | 'prev';
/** What asked for a turn. */
export type TurnSource = 'tap' | 'drag' | 'key' | 'volumeKey' | 'autoPage' | 'programmatic';

/** A finger that moved less has not said yet where it goes. */
const lockDistance = 8;
const flick = 600;
const enoughToTurn = 0.28;
const bandStretch = 0.15;
const longestBand = 24;

const fullTurn = { simulation: 380, cover: 280, slide: 260 };
const shortestTurn = { simulation: 180, cover: 100, slide: 100 };
const fallBack = { simulation: 260, cover: 220, slide: 220 };
const bandReturn = 180;

/**
 * One page turn: follows a finger or plays a whole turn, and tells when the turn is done.
 *
 * It knows nothing of pages. When a committing turn has ended it is idle again before `onCommit` is called, and
 * listeners hear of it only afterwards, so that the new page can be in place when they draw.
 */
export class TurnController extends ChangeNotifier {
  /** `scroll` plays no turns; a turn in it would slide. */
  mode: PageMode;
  /** The book reads from right to left. */
  rtl: boolean;
  pageWidth = 0;
  pageHeight = 0;
  /** Width of the leaf that a spread turns over its spine; 0 when a single page turns. */
  spreadLeafWidth = 0;
  spineX = 0;
  onCommit: ((direction: TurnDirection) => void) | undefined;

  private readonly _anim: FrameAnimation;
  private readonly _curlCatch: GripCatch;
  private _phase: TurnPhase = 'idle';
  private _direction: TurnDirection | undefined;
  private _progress = 0;
  private _dx = 0;
  private _rubberBand = false;
  private _canNext = true;
  private _canPrev = true;
  private _dragStart: Offset = { x: 0, y: 0 };
  private _lastFinger: Offset = { x: 0, y: 0 };
  /** Only in a curl. */
  private _grip: CurlGrip | undefined;
  private _animFromDx = 0;
  private _animToDx = 0;
  private _commits = false;
  private _turnEnded: (() => void) | undefined;

  constructor(mode: PageMode, rtl: boolean, clock: FrameClock) {
    super();
    this.mode = mode;
    this.rtl = rtl;
    this._anim = new FrameAnimation(
      clock,
      () => this._onAnimTick(),
      () => this._finishAnimation(),
    );
    this._curlCatch = new GripCatch(clock, () => this._onCurlCatchTick());
  }

  get phase(): TurnPhase {
    return this._phase;
  }

  /** Undefined until a drag has shown where it goes. */
  get direction(): TurnDirection | undefined {
    return this._direction;
  }

  /** Share of the turn that is done. */
  get progress(): number {
    return this._progress;
  }

  /** How far the page has moved, to the right when positive. */
  get dx(): number {
    return this._dx;
  }

  /** The finger pulls towards a side that has no page. */
  get rubberBand(): boolean {
    return this._rubberBand;
  }

  /** A leaf turns over the spine instead of a single page. */
  get spreadCurl(): boolean {
    return this.mode === 'simulation' && this.spreadLeafWidth > 0;
  }

  /** Undefined when nothing curls: at rest, in the other styles and while a drag has no direction or no page. */
  get curlGeometry(): CurlGeometry | undefined {
    return this._phase === 'idle' || this.mode !== 'simulation' ? undefined : this._grip?.geometry;
  }

  /** False when there is no page on either side. A turn still running is finished first. */
  beginDrag(start: Offset, canNext: boolean, canPrev: boolean): boolean {
    this.jumpToEnd();
    this._curlCatch.stop();
    if (!canNext && !canPrev) return false;
    this._clear();
    this._dragStart = start;
    this._canNext = canNext;
    this._canPrev = canPrev;
    this._phase = 'dragging';
    this.notifyListeners();
    return true;
  }

  updateDrag(position: Offset): void {
    if (this._phase !== 'dragging') return;
    const x = position.x - this._dragStart.x;
    const y = position.y - this._dragStart.y;
    if (!this._direction) {
      if (Math.abs(x) < lockDistance || Math.abs(x) <= Math.abs(y)) return;
      this._direction = x < 0 === this.rtl ? 'prev' : 'next';
      this._rubberBand = this._direction === 'next' ? !this._canNext : !this._canPrev;
      this._grip = this._rubberBand ? undefined : this._newGrip(this._direction, this._dragStart);
    }
    this._lastFinger = position;
    if (this._rubberBand) {
      this._dx = Math.sign(x) * Math.min(bandStretch * Math.abs(x), longestBand);
    } else {
      // Pulled back past its start the page lies where it was, and so it stays when the finger lets go.
      this._dx = this._along(this._direction, x) > 0 ? x : 0;
      this._progress = this._share(this._dx);
      this._grip?.follow(position);
    }
    this.notifyListeners();
  }

  /** The finger's velocity is in pixels a second. Answers whether the page turns, without waiting until it has. */
  async endDrag(velocity: Offset, { canceled = false } = {}): Promise<boolean> {
    if (this._phase !== 'dragging') return false;
    this._curlCatch.stop();
    if (!this._direction) {
      this.cancelTurn();
      return false;
    }
    if (this._rubberBand) {
      this._startAnimation(bandReturn, 0);
      return false;
    }
    const style = this._style;
    const speed = this._along(this._direction, velocity.x);
    const flungBack = style === 'simulation' && speed <= -flick;
    // A sliding page that was pulled back to its place has nothing left to throw.
    const flung = speed >= flick && (style === 'simulation' || this._progress > 0);
    const commits = !canceled && !flungBack && (flung || this._progress >= enoughToTurn);
    if (commits) this._startAnimation(this._commitDuration(), this._targetDx(this._direction), true);
    else this._startAnimation(fallBack[style], 0);
    return commits;
  }

  /** Plays a whole turn. Resolves when it has ended, was cut short or cancelled. */
  animateTurn(direction: TurnDirection): Promise<void> {
    this.jumpToEnd();
    this._curlCatch.stop();
    this._clear();
    this._direction = direction;
    this._grip = this._newGrip(direction, { x: 0, y: this.pageHeight / 2 });
    return this._startAnimation(fullTurn[this._style], this._targetDx(direction), true);
  }

  /** Leaves the turn at once; nothing is committed. */
  cancelTurn(): void {
    this._stop();
    this.notifyListeners();
  }

  /** Ends a running animation now, and with it the turn that it commits. */
  jumpToEnd(): void {
    if (this._phase === 'animating') this._finishAnimation();
  }

  override dispose(): void {
    this._stop();
    super.dispose();
  }

  private get _style(): 'simulation' | 'cover' | 'slide' {
    return this.mode === 'scroll' ? 'slide' : this.mode;
  }

  private get _travelWidth(): number {
    return this.spreadCurl ? 2 * this.spreadLeafWidth : this.pageWidth;
  }

  /** The part of a horizontal movement that goes the way the pages turn. */
  private _along(direction: TurnDirection | undefined, x: number): number {
    return (direction === 'prev') === this.rtl ? -x : x;
  }

  private _targetDx(direction: TurnDirection): number {
    return this._along(direction, this._travelWidth);
  }

  private _share(dx: number): number {
    const width = this._travelWidth;
    return width > 0 ? clamp(this._along(this._direction, dx) / width, 0, 1) : 0;
  }

  private _newGrip(direction: TurnDirection, start: Offset): CurlGrip | undefined {
    if (this.mode !== 'simulation' || this.pageWidth <= 0 || this.pageHeight <= 0) return undefined;
    const backward = this._along(direction, 1) > 0;
    if (this.spreadCurl) {
      const leaf = { width: this.spreadLeafWidth, height: this.pageHeight };
      return new LeafGrip(leaf, start, this.spineX, backward ? -1 : 1, this._curlCatch);
    }
    return new PageGrip({ width: this.pageWidth, height: this.pageHeight }, start, backward, this._curlCatch);
  }

  /** The rest of the way takes the rest of the time. */
  private _commitDuration(): number {
    const style = this._style;
    const left = 1 - (this.curlGeometry?.progress ?? this._progress);
    const share = style === 'simulation' ? Math.sqrt(clamp(left, 0, 1)) : left;
    return clamp(Math.round(share * fullTurn[style]), shortestTurn[style], fullTurn[style]);
  }

  private _startAnimation(duration: number, targetDx: number, commits = false): Promise<void> {
    this._animFromDx = this._dx;
    this._animToDx = targetDx;
    this._commits = commits;
    this._phase = 'animating';
    this._grip?.release(commits);
    const ended = new Promise<void>((resolve) => {
      this._turnEnded = resolve;
    });
    this._anim.run(duration);
    this.notifyListeners();
    return ended;
  }

  private _onAnimTick(): void {
    const t = this._anim.value;
    this._dx = this._animFromDx + (this._animToDx - this._animFromDx) * t;
    this._progress = this._rubberBand ? 0 : this._share(this._dx);
    this._grip?.animate(t);
    this.notifyListeners();
  }

  private _onCurlCatchTick(): void {
    if (this._phase !== 'dragging') return;
    this._grip?.follow(this._lastFinger);
    this.notifyListeners();
  }

  private _finishAnimation(): void {
    const committed = this._commits ? this._direction : undefined;
    const turnEnded = this._turnEnded;
    this._turnEnded = undefined;
    this._anim.stop();
    this._clear();
    try {
      if (committed) this.onCommit?.(committed);
    } finally {
      // A turn that never ends would hold up every later one.
      this.notifyListeners();
      turnEnded?.();
    }
  }

  private _stop(): void {
    this._anim.stop();
    this._curlCatch.stop();
    this._clear();
    this._turnEnded?.();
    this._turnEnded = undefined;
  }

  private _clear(): void {
    this._phase = 'idle';
    this._direction = undefined;
    this._progress = 0;
    this._dx = 0;
    this._rubberBand = false;
    this._commits = false;
    this._grip = undefined;
  }
}
