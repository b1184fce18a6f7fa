import { clamp } from '../../../common/clamp.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import type { Rect, Size } from '../../../common/geometry.ts';
import type { AutoPageDirection, AutoPageGuideColor } from '../../settings/reader_options.ts';
import { autoPageGuideRectForLine, scrollGuideRect } from './auto_page_guide.ts';

/** Time that a page stays at speed 1, in ms. */
const dwellAtSpeedOne = 20_000;
/** The new page's lines are read once its turn has come to rest. */
const restAfterTurn = 80;
const progressInterval = 50;
const scrollInterval = 16;
/** After a stall the text goes on where the eye is, not where it would have been. */
const longestScrollStep = 100;

export interface AutoPageConfig {
  readonly speed: number;
  readonly direction: AutoPageDirection;
  readonly guideColor: AutoPageGuideColor;
}

/** What the auto pager needs of the open book. */
interface AutoPagerHooks {
  /** True when the page moved. */
  turnPage(): Promise<boolean>;
  pageLineRects(): readonly Rect[];
  showGuide(guide: Rect | undefined): void;
  viewportSize(): Size;
  horizontalMargin(): number;
  scrollBy(pixels: number): void;
  atSectionEnd(): boolean;
  /** Moves to the top of the next section; false when there is none. */
  nextSection(): Promise<boolean>;
}

/** "manual": somebody stopped it. "end": there is nothing more to read. */
type AutoPageStopReason = 'manual' | 'end';

interface AutoPagerListener {
  onStopped(reason: AutoPageStopReason): void;
  /** From 0 to 1: how much of the page's time, or of a screen, has passed. */
  onProgress(progress: number): void;
}

/** Turns pages at a reading speed, or scrolls, and moves a guide over the lines. */
export class AutoPager {
  private _config: AutoPageConfig | undefined;
  private _running = false;
  private _paused = false;
  private _scrollMode = false;
  /** A turn or a change of section is under way; a new run waits for its end. */
  private _busy = false;
  private _restartPending = false;
  /** Timers and waits of an earlier value do nothing. */
  private _generation = 0;
  private _timer: ReturnType<typeof setTimeout> | undefined;
  private _ticker: ReturnType<typeof setInterval> | undefined;

  private _pageActive = false;
  private _lineRects: readonly Rect[] = [];
  private _pageStartedAt: number | undefined;
  private _pageElapsedBefore = 0;
  private _lastScrollTick = 0;
  private _scrolledPx = 0;
  /** How far the text would have gone on since the section's last line showed. */
  private _beyondEndPx = 0;

  constructor(
    private readonly _hooks: AutoPagerHooks,
    private readonly _listener: AutoPagerListener,
    private readonly _now: () => number = () => performance.now(),
  ) {}

  get running(): boolean {
    return this._running;
  }

  get config(): AutoPageConfig | undefined {
    return this._config;
  }

  start(config: AutoPageConfig, scrollMode: boolean): void {
    this._voidTimers();
    this._config = config;
    this._scrollMode = scrollMode;
    this._running = true;
    this._paused = false;
    this._scrolledPx = 0;
    this._beyondEndPx = 0;
    this._forgetPage();
    this._begin();
  }

  /** A new guide colour goes on with the page; anything else starts the run again. */
  update(config: AutoPageConfig, scrollMode: boolean): void {
    const before = this._config;
    const sameRun =
      this._running &&
      before?.speed === config.speed &&
      before.direction === config.direction &&
      this._scrollMode === scrollMode;
    if (!sameRun) {
      const wasPaused = this._running && this._paused;
      this.start(config, scrollMode);
      if (wasPaused) this.pause();
      return;
    }
    this._config = config;
    if (!this._guideOn) this._hooks.showGuide(undefined);
    if (scrollMode) {
      this.refreshScrollGuide();
    } else if (this._pageActive) {
      this._readLines();
      if (!this._paused) this._tickPage();
    }
  }

  pause(): void {
    if (!this._running || this._paused) return;
    if (this._pageStartedAt !== undefined) {
      this._pageElapsedBefore = this._timeOnPage();
      this._pageStartedAt = undefined;
      this._reportProgress(this._pageElapsedBefore / this._dwell);
    }
    this._paused = true;
    this._restartPending = false;
    this._voidTimers();
    this._hooks.showGuide(undefined);
  }

  resume(): void {
    if (!this._running || !this._paused) return;
    this._paused = false;
    this._voidTimers();
    this._begin();
  }

  stop(reason: AutoPageStopReason): void {
    if (!this._running) return;
    this.dispose();
    this._forgetPage();
    this._scrolledPx = 0;
    this._reportProgress(0);
    this._hooks.showGuide(undefined);
    this._listener.onStopped(reason);
  }

  /** Ends the run without telling anybody. */
  dispose(): void {
    this._running = false;
    this._paused = false;
    this._restartPending = false;
    this._voidTimers();
  }

  /** For a new size of the view. */
  refreshScrollGuide(): void {
    if (!this._running || this._paused || !this._scrollMode || !this._guideOn) return;
    const { width, height } = this._hooks.viewportSize();
    const guide = scrollGuideRect(width, height, this._hooks.horizontalMargin());
    if (guide) this._hooks.showGuide(guide);
  }

  private _begin(): void {
    if (!this._running || this._paused) return;
    if (this._busy) {
      this._restartPending = true;
      return;
    }
    this._restartPending = false;
    if (this._scrollMode) this._beginScrolling();
    else this._beginPage();
  }

  /** Runs a step that others must wait for; `after` follows unless the run was changed meanwhile. */
  private async _busyWith(step: () => Promise<boolean>, after: (moved: boolean) => void): Promise<void> {
    const generation = this._generation;
    this._busy = true;
    let moved = false;
    try {
      moved = await step();
    } catch (error) {
      // Going on would leave a run that shows no guide and never turns.
      debugLog(`Auto pager: ${describeError(error)}`);
    }
    this._busy = false;
    if (generation === this._generation) after(moved);
    if (this._restartPending) this._begin();
  }

  private _beginPage(): void {
    if (!this._pageActive) {
      this._pageActive = true;
      this._pageElapsedBefore = 0;
      this._readLines();
    }
    this._pageStartedAt = this._now();
    this._reportProgress(this._pageElapsedBefore / this._dwell);
    this._ticker = setInterval(() => this._reportProgress(this._timeOnPage() / this._dwell), progressInterval);
    this._tickPage();
  }

  /** Puts the guide on the line whose share of the page's time this is, and waits for the end of that share. */
  private _tickPage(): void {
    const spent = this._timeOnPage();
    const lines = this._lineRects.length;
    let next = this._dwell;
    if (lines > 0) {
      const line = clamp(Math.floor((spent * lines) / this._dwell), 0, lines - 1);
      next = (this._dwell * (line + 1)) / lines;
      this._hooks.showGuide(autoPageGuideRectForLine(this._lineRects[line]!));
    } else {
      this._hooks.showGuide(undefined);
    }
    clearTimeout(this._timer);
    this._timer = setTimeout(
      () => {
        if (this._timeOnPage() < this._dwell) this._tickPage();
        else this._flip();
      },
      Math.max(Math.ceil(next - spent), 0),
    );
  }

  private _flip(): void {
    this._hooks.showGuide(undefined);
    clearInterval(this._ticker);
    this._forgetPage();
    void this._busyWith(this._hooks.turnPage, (moved) => {
      if (moved) this._timer = setTimeout(() => this._begin(), restAfterTurn);
      else this.stop('end');
    });
  }

  private _beginScrolling(): void {
    this._reportScreens();
    this.refreshScrollGuide();
    this._lastScrollTick = this._now();
    this._ticker = setInterval(() => this._scrollTick(), scrollInterval);
  }

  private _scrollTick(): void {
    if (this._busy) return;
    const now = this._now();
    const elapsed = Math.min(now - this._lastScrollTick, longestScrollStep);
    this._lastScrollTick = now;
    const { height } = this._hooks.viewportSize();
    const pixels = (autoPageScrollPxPerSec(this._speed, height) * elapsed) / 1000;
    if (!this._hooks.atSectionEnd()) {
      this._beyondEndPx = 0;
      this._hooks.scrollBy(pixels);
    } else if (this._beyondEndPx < height) {
      // The last screen has just come into view: it stays as long as any other before the next section follows.
      this._beyondEndPx += pixels;
    } else {
      this._beyondEndPx = 0;
      void this._busyWith(this._hooks.nextSection, (moved) => {
        if (moved) this._lastScrollTick = this._now();
        else this.stop('end');
      });
      return;
    }
    this._scrolledPx += pixels;
    this._reportScreens();
  }

  private _reportScreens(): void {
    const height = Math.max(1, this._hooks.viewportSize().height);
    this._reportProgress((this._scrolledPx % height) / height);
  }

  private _reportProgress(progress: number): void {
    this._listener.onProgress(Number.isFinite(progress) ? clamp(progress, 0, 1) : 0);
  }

  private _readLines(): void {
    this._lineRects = this._guideOn ? this._hooks.pageLineRects() : [];
  }

  private _forgetPage(): void {
    this._pageActive = false;
    this._pageStartedAt = undefined;
    this._pageElapsedBefore = 0;
    this._lineRects = [];
  }

  private _voidTimers(): void {
    this._generation++;
    clearTimeout(this._timer);
    clearInterval(this._ticker);
  }

  private _timeOnPage(): number {
    return this._pageElapsedBefore + (this._pageStartedAt === undefined ? 0 : this._now() - this._pageStartedAt);
  }

  private get _speed(): number {
    return this._config?.speed ?? 1;
  }

  private get _dwell(): number {
    return autoPageDwell(this._speed);
  }

  private get _guideOn(): boolean {
    return (this._config?.guideColor ?? 'none') !== 'none';
  }
}

function clampAutoPageSpeed(speed: number): number {
  return Number.isFinite(speed) ? clamp(speed, 0.5, 3) : 1;
}

/** How long a page stays, in ms. */
export function autoPageDwell(speed: number): number {
  return dwellAtSpeedOne / clampAutoPageSpeed(speed);
}

/** One view height in the time that a page would stay. */
function autoPageScrollPxPerSec(speed: number, viewportHeight: number): number {
  return (Math.max(1, viewportHeight) / autoPageDwell(speed)) * 1000;
}
