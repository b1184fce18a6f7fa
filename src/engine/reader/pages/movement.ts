import type { EngineContext } from '../context/engine_context.ts';
import type { SessionCalls } from '../context/session_calls.ts';
import type { Position } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';
import type { TurnDirection } from '../turn/turn_controller.ts';
import type { PageWindow } from './page_window.ts';
import type { Relayout } from './relayout.ts';

/** A flow that stands so near to its end is at its end. */
const atEnd = 1;
const leastStep = 0.5;
/** A position is told once the scrolling has come to rest for so long. */
const settleTime = 200;

/** Moves by a page, or by a screen while the text scrolls. Answers false where nothing moved. */
export class Movement {
  private _settle: ReturnType<typeof setTimeout> | undefined;
  private _lookAround: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly _context: EngineContext,
    private readonly _sections: Sections,
    private readonly _position: Position,
    private readonly _window: PageWindow,
    private readonly _relayout: Relayout,
    private readonly _calls: SessionCalls,
  ) {}

  async move(direction: TurnDirection): Promise<boolean> {
    if (this._context.geometry.value.flowing) return this._moveScreen(direction === 'next' ? 1 : -1);
    const isCurrent = this._stillHere();
    const from = this._position.section;
    const target = await this._window.target(direction, isCurrent).catch(() => undefined);
    if (!target || !isCurrent()) return false;
    this._arrive(from, target.section, () => this._position.showPage(target));
    return true;
  }

  /** In the flow only, and within the section. The view's own rounding is no step. */
  scrollTo(offset: number): void {
    if (Number.isFinite(offset)) this._scroll(offset, leastStep);
  }

  scrollBy(pixels: number): void {
    this._scroll(this._position.scrollOffset + pixels, 0);
  }

  /** To the top of the next section, or the end of the one before. */
  async moveSection(step: 1 | -1): Promise<boolean> {
    const isCurrent = this._stillHere();
    const from = this._position.section;
    const section = (await this._sections.enterNeighbor(from, step).catch(() => undefined))?.model.index;
    if (!isCurrent()) return false;
    if (section === undefined) {
      this._sections.reportUnreadableBeyond(from, step);
      return false;
    }
    this._arrive(from, section, () =>
      step > 0 ? this._position.showPage({ section, page: 0 }) : this._position.showFlowEnd(section),
    );
    return true;
  }

  dispose(): void {
    clearTimeout(this._settle);
    clearTimeout(this._lookAround);
  }

  private async _moveScreen(step: 1 | -1): Promise<boolean> {
    const { contentHeight } = this._sections.spec;
    const isCurrent = this._stillHere();
    const { section, scrollOffset } = this._position;
    const wanted = scrollOffset + step * contentHeight;
    const laidOut = this._sections.layout(section)?.flowHeight ?? 0;
    // Only a section that is laid out to its end has an end to stop at.
    if (step > 0 && wanted + contentHeight > laidOut) {
      await this._sections.layOut(section).catch(() => undefined);
      if (!isCurrent()) return false;
    }
    const left = step > 0 ? (this._position.scrollEnd ?? Number.POSITIVE_INFINITY) - scrollOffset : scrollOffset;
    if (left <= atEnd) return this.moveSection(step);
    this.scrollTo(wanted);
    return true;
  }

  private _scroll(offset: number, least: number): void {
    // An offset of the old layout says nothing in the new one.
    if (!this._context.geometry.value.flowing || this._relayout.isRunning) return;
    if (!this._position.scrollTo(offset, least)) return;
    // The marks lie over the view, not in the text.
    const { hitRects, flashRects } = this._context.highlights;
    if (hitRects.length + flashRects.length > 0) this._context.highlights.clearAll();
    this._context.pagesChanged();
    clearTimeout(this._settle);
    this._settle = setTimeout(() => this._calls.report(), settleTime);
    // Text that scrolls by itself doesn't come to rest.
    this._lookAround ??= setTimeout(() => {
      this._lookAround = undefined;
      this._calls.scrolled();
    }, settleTime);
  }

  private _arrive(from: number, to: number, show: () => void): void {
    show();
    this._sections.reportUnreadable(from, to);
    this._calls.arrived();
  }

  private _stillHere(): () => boolean {
    const samePlace = this._context.generations.samePlace();
    const stillShows = this._position.stillShows();
    return () => samePlace() && stillShows();
  }
}
