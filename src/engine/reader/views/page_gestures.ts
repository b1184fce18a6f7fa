import type { Offset } from '../../../common/geometry.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import { isBackSwipe, swipeBack } from './back_swipe.ts';
import type { EndPage } from './end_page.ts';
import { TouchCount } from './fingers/touch_count.ts';
import { VelocityTracker } from './fingers/velocity_tracker.ts';
import type { PageTurns } from './page_turns.ts';
import type { HostRef } from './reader_view_host.ts';
import type { TextTaps } from './text_taps.ts';

/** A finger that moved farther does not tap any more. */
export const moveSlop = 10;
/** So far sideways a finger turns the page. */
const turnSlop = 8;
/** A longer press is no tap. */
export const longestTap = 500;

/** One event of a finger or mouse; its place is seen from the view's corner. */
export interface PointerPoint {
  readonly pointer: number;
  readonly position: Offset;
  /** In milliseconds. */
  readonly time: number;
}

interface Press {
  readonly pointer: number;
  readonly start: Offset;
  readonly time: number;
  /** Something below the finger scrolls sideways by itself. */
  readonly isScrolling: boolean;
  readonly velocity: VelocityTracker;
  moved: boolean;
  isVertical: boolean;
}

/** Makes taps and turns of what one finger does. A second finger ends both. */
export class PageGestures {
  private readonly _touches = new TouchCount();
  private _press: Press | undefined;

  constructor(
    private readonly _engine: ReaderEngine,
    private readonly _turns: PageTurns,
    private readonly _endPage: EndPage,
    private readonly _taps: TextTaps,
    private readonly _host: HostRef,
    /** The finger belongs to the selection. */
    private readonly _isSelecting: () => boolean,
  ) {}

  /** A finger moves sideways, so that nothing below it scrolls. */
  get isSideways(): boolean {
    return this._press !== undefined && this._press.moved && !this._press.isVertical;
  }

  /** The finger on the screen does nothing more. */
  reset(): void {
    this._press = undefined;
  }

  down({ pointer, position, time }: PointerPoint, isScrolling = false): void {
    this._touches.add(pointer);
    this._turns.dropWaitingDrag();
    if (this._touches.isMultiTouch) {
      this._taps.cancel();
      this._turns.cancelPending();
      this._turns.cancelDrag();
      return;
    }
    const velocity = new VelocityTracker();
    velocity.add(position, time);
    this._press = { pointer, start: position, time, isScrolling, velocity, moved: false, isVertical: false };
  }

  move({ pointer, position, time }: PointerPoint): void {
    const press = this._press;
    if (press?.pointer !== pointer || this._touches.isMultiTouch || this._isSelecting() || press.isScrolling) return;
    press.velocity.add(position, time);
    const x = position.x - press.start.x;
    const y = position.y - press.start.y;
    if (!press.moved && Math.hypot(x, y) > moveSlop) {
      press.moved = true;
      this._taps.cancel();
      if (this._engine.autoPageActive) this._engine.stopAutoPage();
    }
    if (this._turns.isDragging) {
      this._turns.moveDrag(position);
      return;
    }
    if (Math.abs(y) > moveSlop && Math.abs(y) > Math.abs(x)) press.isVertical = true;
    if (press.isVertical || Math.abs(x) < turnSlop || Math.abs(x) <= Math.abs(y)) return;

    if (!this._endPage.isShown && isBackSwipe(press.start, position)) {
      this.reset();
      swipeBack(this._engine, this._host);
      return;
    }
    const direction = x > 0 === (this._engine.book?.rtl ?? false) ? 'next' : 'prev';
    if (this._endPage.isShown && direction === 'next') return;
    this._turns.startDrag(direction, press.start, position);
  }

  up({ pointer, position, time }: PointerPoint): void {
    const wasMultiTouch = this._touches.isMultiTouch;
    this._touches.remove(pointer);
    const press = this._press;
    if (press?.pointer !== pointer) return;
    this.reset();
    if (wasMultiTouch) return;
    if (this._turns.isDragging) {
      this._turns.releaseDrag(position, press.velocity.at(time));
    } else if (!this._endPage.isShown && !this._isSelecting() && !press.moved && time - press.time <= longestTap) {
      this._taps.tap(position, time);
    }
  }

  cancel(pointer: number): void {
    this._touches.remove(pointer);
    if (this._press?.pointer !== pointer) return;
    this._turns.cancelPending();
    this._turns.cancelDrag();
    this.reset();
  }
}
