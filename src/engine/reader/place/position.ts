import { clamp } from '../../../common/clamp.ts';
import type { ReadingPlace } from '../../cfi/reading_place.ts';
import type { PageLayout } from '../../layout/page_layout.ts';
import type { EngineContext } from '../context/engine_context.ts';
import { firstPlaceOf, flowFragments, lineOfPlace, pageOfPlace } from './layout_place.ts';
import type { LaidOutSection, Sections } from './sections.ts';

export interface PageAddress {
  readonly section: number;
  /** Within the section. */
  readonly page: number;
}

/**
 * Where the reader is: on a page, or at an offset of the section's flow while the text scrolls.
 *
 * A place that was asked for, or kept over a new layout, is remembered until the reader moves on. Else it would slip
 * to the start of its page with every new font size.
 */
export class Position {
  private _section = 0;
  private _page = 0;
  private _scrollOffset = 0;
  private _kept: ReadingPlace | undefined;
  /** Rises whenever something else may show. */
  private _moves = 0;
  /** The flow stands below what is laid out so far. */
  private _isAhead = false;

  constructor(
    private readonly _context: EngineContext,
    private readonly _sections: Sections,
  ) {}

  get section(): number {
    return this._section;
  }

  get scrollOffset(): number {
    return this._scrollOffset;
  }

  /** A check for work that waits: true while the same text shows at the same place. */
  stillShows(): () => boolean {
    const sameLayout = this._context.generations.sameLayout();
    const moves = this._moves;
    return () => sameLayout() && this._moves === moves;
  }

  get address(): PageAddress {
    return { section: this._section, page: this.page };
  }

  /** While the text scrolls, the page that would show the present place. */
  get page(): number {
    const laidOut = this._flowing ? this._laidOut() : undefined;
    const place = laidOut && this.place;
    return place ? pageOfPlace(laidOut.model, laidOut.layout, place) : this._page;
  }

  get pageLayout(): PageLayout | undefined {
    return this._sections.layout(this._section)?.pages[this.page];
  }

  /** The kept place, else the first thing that shows; undefined while nothing is laid out. */
  get place(): ReadingPlace | undefined {
    if (this._kept) return this._kept;
    const laidOut = this._laidOut();
    if (!laidOut) return undefined;
    const { model, layout } = laidOut;
    const flow = this._flowing ? flowFragments(layout, this._scrollOffset) : [];
    // Below what is laid out so far, its end is the nearest place.
    const page = this._flowing ? layout.pages.at(-1) : layout.pages[this._page];
    const fragments = flow.length > 0 ? flow : page?.fragments;
    return fragments && firstPlaceOf(model, layout, fragments);
  }

  /** Where the present section's flow ends; undefined until all of it is laid out. */
  get scrollEnd(): number | undefined {
    const layout = this._sections.layout(this._section);
    return layout?.complete ? Math.max(0, layout.flowHeight - layout.spec.contentHeight) : undefined;
  }

  /** The page's start is the new place; a section's first page in the flow is the section's top. */
  showPage({ section, page }: PageAddress): void {
    this._moveTo(section, page, 0);
    const laidOut = this._flowing && page > 0 ? this._laidOut() : undefined;
    const fragments = laidOut?.layout.pages[page]?.fragments;
    if (fragments) this.showPlace(section, firstPlaceOf(laidOut!.model, laidOut!.layout, fragments));
  }

  /** The page, or the line at the top of the flow, that shows a place which is laid out. */
  showPlace(section: number, place: ReadingPlace, { keep = false } = {}): void {
    this._moveTo(section, 0, 0);
    const laidOut = this._laidOut();
    if (!laidOut) return;
    const { model, layout } = laidOut;
    this._page = pageOfPlace(model, layout, place);
    if (this._flowing) this._scrollOffset = this._clamp(lineOfPlace(model, layout, place)?.top ?? layout.flowHeight);
    // Past the last text, and where there is none, whatever shows is the place.
    const isNamed = place.element !== undefined || model.text.leaves[place.leaf] !== undefined;
    if (isNamed && (this._flowing || keep)) this._kept = place;
  }

  showFlowEnd(section: number): void {
    this._moveTo(section, 0, 0);
    this._scrollOffset = this.scrollEnd ?? 0;
  }

  /** The place is told as the present one until the reader moves, whatever shows. */
  keep(place: ReadingPlace): void {
    this._kept = place;
  }

  /** False when the flow stands there already, or nearer than the least step. */
  scrollTo(offset: number, leastStep = 0): boolean {
    const next = this._clamp(offset);
    const step = Math.abs(next - this._scrollOffset);
    if (step === 0 || step < leastStep) return false;
    this._scrollOffset = next;
    this._isAhead = next >= (this._sections.layout(this._section)?.flowHeight ?? 0);
    this._kept = undefined;
    this._moves++;
    return true;
  }

  /** For a section that is laid out to its end now; true when that shows another place than before. */
  stayWithinFlow(): boolean {
    const { _scrollOffset: before, _isAhead: wasAhead } = this;
    this._isAhead = false;
    this._scrollOffset = this._clamp(before);
    return !this._kept && (wasAhead || this._scrollOffset !== before);
  }

  private _moveTo(section: number, page: number, scrollOffset: number): void {
    this._section = section;
    this._page = page;
    this._scrollOffset = scrollOffset;
    this._isAhead = false;
    this._kept = undefined;
    this._moves++;
  }

  private _clamp(offset: number): number {
    return clamp(offset, 0, this.scrollEnd ?? Number.POSITIVE_INFINITY);
  }

  private get _flowing(): boolean {
    return this._context.geometry.value.flowing;
  }

  private _laidOut(): LaidOutSection | undefined {
    const model = this._sections.model(this._section);
    const layout = this._sections.layout(this._section);
    return model && layout && { model, layout };
  }
}
