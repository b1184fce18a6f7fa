import { debugLog, describeError } from '../../../common/debug_log.ts';
import type { Offset } from '../../../common/geometry.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import type { TurnController, TurnDirection, TurnSource } from '../turn/turn_controller.ts';
import type { EndPage } from './end_page.ts';
import type { PageScreen } from './page_screen.ts';
import type { HostRef } from './reader_view_host.ts';
import type { TurnPlace } from './turn_place.ts';

/** A finger that turns a page, or will once the page is there. */
interface PageDrag {
  readonly start: Offset;
  position: Offset;
  /** How fast the finger was when it left; undefined until then. */
  thrown: Offset | undefined;
  /** The page follows the finger. */
  isPlaying: boolean;
}

/** What a turn is about to do. */
interface Landing {
  readonly source: TurnSource;
  /** Set when the turn is done: whether the reader moved. */
  moved?: Promise<boolean>;
}

/** Where a turn leads; "nowhere" past either end of the book, "unknown" when something else happened meanwhile. */
type Destination = 'page' | 'nowhere' | 'unknown';

/**
 * Plays turns, one after the other: a new one cuts the animation before it short, waits until its page has landed and
 * starts from there.
 */
export class PageTurns {
  /** Opens when the newest turn plays or has given up. */
  private _gate: Promise<void> = Promise.resolve();
  /** Rises to void every turn that waits. */
  private _epoch = 0;
  private _landing: Landing | undefined;
  private _drag: PageDrag | undefined;
  /** The finger that turned has nothing more to say. */
  onDragOver: (() => void) | undefined;

  constructor(
    private readonly _engine: ReaderEngine,
    private readonly _turn: TurnController,
    private readonly _endPage: EndPage,
    private readonly _screen: PageScreen,
    private readonly _host: HostRef,
    private readonly _place: () => TurnPlace,
  ) {
    _turn.onCommit = (direction) => this._land(direction);
  }

  get isDragging(): boolean {
    return this._drag !== undefined;
  }

  /** Turns that wait will not be played. */
  cancelPending(): void {
    this._epoch++;
    this.dropWaitingDrag();
  }

  /** A finger that waits for its page gets none. */
  dropWaitingDrag(): void {
    if (!this._drag?.isPlaying) this._drag = undefined;
  }

  /** Leaves a turn under way at once, too. */
  cancelAll(): void {
    this._epoch++;
    this._drag = undefined;
    this._turn.cancelTurn();
  }

  hasPage(direction: TurnDirection): boolean {
    const { readerLayout, sectionIndex, pageIndex, currentSectionLayout: layout } = this._engine;
    if (readerLayout.spread) return this._engine.neighborPage(direction) !== undefined;
    if (direction === 'prev' && pageIndex > 0) return true;
    if (direction === 'next' && layout && (!layout.complete || pageIndex + 1 < layout.pages.length)) return true;
    return this._engine.neighborSection(sectionIndex, direction) !== undefined;
  }

  /** Answers whether the reader moved, onto the end page and back from it included. */
  play(direction: TurnDirection, source: TurnSource): Promise<boolean> {
    // Whatever else asks for a turn overrides the finger.
    if (this._drag) {
      this.cancelAll();
      this.onDragOver?.();
    }
    return this._queue(async (isWanted, letNextIn) => {
      const { samePage } = this._place();
      const isCurrent = () => isWanted() && samePage();
      if (!this._endPage.isShown) this._hideBars();
      const destination = await this._prepare(direction, isCurrent, source !== 'autoPage');
      if (!isCurrent() || destination === 'unknown') return false;
      if (destination === 'page') return this._animate(direction, source, letNextIn);
      if (this._endPage.isShown) return false;
      // The engine has the last word on where the book ends.
      const moved = await this._engine.commitTurn(direction, source);
      if (!moved && isWanted() && direction === 'next' && source !== 'autoPage') this._host.current.onReachEnd?.();
      return moved;
    });
  }

  /** For taps and keys, which may lead onto the end page. */
  async nextOrReachEnd(source: TurnSource): Promise<void> {
    if (this._endPage.isShown) return;
    const { samePage } = this._place();
    if ((this.hasPage('next') || !this._endPage.exists) && (await this._engine.next(source))) return;
    if (samePage() && !this.hasPage('next') && this._endPage.exists) await this.play('next', source);
  }

  /** A finger that went down at `start` wants to turn. The page follows as soon as it is there. */
  startDrag(direction: TurnDirection, start: Offset, position: Offset): void {
    this.cancelPending();
    const drag: PageDrag = { start, position, thrown: undefined, isPlaying: false };
    this._drag = drag;
    const isThis = () => this._drag === drag;
    const taken = this._queue(async (isWanted) => {
      const { samePage } = this._place();
      const isCurrent = () => isWanted() && samePage() && isThis();
      const destination = await this._prepare(direction, isCurrent, true);
      return isCurrent() && this._followFinger(direction, drag, destination);
    });
    const dropUnlessTaken = (isTaken: boolean) => {
      if (!isTaken && isThis()) this._drag = undefined;
    };
    taken.then(dropUnlessTaken, () => dropUnlessTaken(false));
  }

  moveDrag(position: Offset): void {
    const drag = this._drag;
    if (!drag) return;
    drag.position = position;
    if (drag.isPlaying) this._turn.updateDrag(position);
  }

  /** The page turns, or falls back. A finger that was faster than its page has its way, too. */
  releaseDrag(position: Offset, velocity: Offset): void {
    const drag = this._drag;
    if (!drag) return;
    drag.position = position;
    drag.thrown = velocity;
    if (drag.isPlaying) this._endDrag(velocity);
  }

  /** The page falls back. */
  cancelDrag(): void {
    const drag = this._drag;
    this._drag = undefined;
    if (drag?.isPlaying) void this._turn.endDrag({ x: 0, y: 0 }, { canceled: true });
  }

  /** `step` calls `letNextIn` once the next turn may cut this one short. The order is kept whatever fails. */
  private async _queue(step: (isWanted: () => boolean, letNextIn: () => void) => Promise<boolean>): Promise<boolean> {
    const { sameWindow } = this._place();
    const epoch = this._epoch;
    const isWanted = () => this._epoch === epoch && sameWindow();
    const previous = this._gate;
    let letNextIn = () => {};
    this._gate = new Promise((resolve) => {
      letNextIn = resolve;
    });
    try {
      this._turn.jumpToEnd();
      await previous;
      if (!isWanted()) return false;
      this._turn.jumpToEnd();
      // Whoever asked for that turn hears of its failure.
      await this._landing?.moved?.catch(() => false);
      return isWanted() && (await step(isWanted, letNextIn));
    } catch (error) {
      logNotTurned(error);
      throw error;
    } finally {
      letNextIn();
    }
  }

  private async _prepare(
    direction: TurnDirection,
    isCurrent: () => boolean,
    mayReachEnd: boolean,
  ): Promise<Destination> {
    if (this._endPage.isShown) return direction === 'next' ? 'nowhere' : 'page';
    if (await this._engine.prepareTurn(direction)) return 'page';
    if (!isCurrent() || this.hasPage(direction)) return 'unknown';
    if (direction === 'prev' || !this._endPage.exists || !mayReachEnd) return 'nowhere';
    return (await this._endPage.prepare()) ? 'page' : 'unknown';
  }

  private async _animate(direction: TurnDirection, source: TurnSource, letNextIn: () => void): Promise<boolean> {
    const landing: Landing = { source };
    this._landing = landing;
    this._setStyle(direction);
    const ended = this._turn.animateTurn(direction);
    letNextIn();
    await ended;
    return landing.moved ?? false;
  }

  private _followFinger(direction: TurnDirection, drag: PageDrag, destination: Destination): boolean {
    const { start, position } = drag;
    const movesRight = (direction === 'next') === (this._engine.book?.rtl ?? false);
    const isBackAtStart = movesRight ? position.x <= start.x : position.x >= start.x;
    if (destination === 'unknown' || isBackAtStart) return false;
    const { onReachEnd } = this._host.current;
    if (destination === 'nowhere' && direction === 'next' && onReachEnd) {
      onReachEnd();
      this.onDragOver?.();
      return false;
    }
    this._landing = { source: 'drag' };
    this._setStyle(direction);
    const leads = (way: TurnDirection) =>
      way === direction ? destination === 'page' : this._endPage.isShown ? way === 'prev' : this.hasPage(way);
    if (!this._turn.beginDrag(start, leads('next'), leads('prev'))) return false;
    drag.isPlaying = true;
    if (!this._endPage.isShown) this._hideBars();
    this._turn.updateDrag(position);
    if (drag.thrown) this._endDrag(drag.thrown);
    return true;
  }

  private _endDrag(velocity: Offset): void {
    this._drag = undefined;
    void this._turn.endDrag(velocity);
  }

  private _hideBars(): void {
    if (this._engine.chromeVisible) this._engine.requestUiToggle();
  }

  /** The end page can't bend: it is uncovered and covered, and where it would have to be the sheet, it slides. */
  private _setStyle(direction: TurnDirection): void {
    const { book, pageMode, readerLayout } = this._engine;
    const { spread, leftInset, pageSize, gap } = readerLayout;
    const rtl = book?.rtl ?? false;
    const withEndPage = this._endPage.isShown || (direction === 'next' && !this.hasPage('next'));
    const bends = this._screen.isGpu && !(withEndPage && rtl);
    const leaf = pageSize.width + gap / 2;
    this._turn.rtl = rtl;
    this._turn.mode = pageMode === 'simulation' && !bends ? 'slide' : pageMode;
    this._turn.spreadLeafWidth = spread && !withEndPage ? leaf : 0;
    this._turn.spineX = leftInset + leaf;
  }

  private _land(direction: TurnDirection): void {
    const landing = this._landing!;
    const entersEndPage =
      direction === 'next' && !this._endPage.isShown && !this.hasPage('next') && this._endPage.isMounted;
    if (!this._endPage.isShown && !entersEndPage) {
      landing.moved = this._engine.commitTurn(direction, landing.source);
      // A finger's turn has left the queue by now.
      if (landing.source === 'drag') landing.moved.catch(logNotTurned);
      return;
    }
    landing.moved = Promise.resolve(true);
    if (landing.source !== 'autoPage') this._engine.stopAutoPage();
    if (entersEndPage) this._endPage.enter();
    else this._endPage.leave();
  }
}

function logNotTurned(error: unknown): void {
  debugLog(`A page did not turn: ${describeError(error)}`);
}
