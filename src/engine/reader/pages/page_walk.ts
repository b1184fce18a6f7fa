import type { EngineContext } from '../context/engine_context.ts';
import type { PageAddress } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';

/** From page to page across sections. Damaged sections and those outside the reading order are passed over. */
export class PageWalk {
  constructor(
    private readonly _context: EngineContext,
    private readonly _sections: Sections,
    /** Pages of a section that is not laid out, when they were counted before. */
    private readonly _countedPages: (section: number) => number | undefined,
  ) {}

  /** Lays out what lies on the way. Undefined past either end of the book, or when the walk was overtaken. */
  async advance(from: PageAddress, step: number, stillValid = () => true): Promise<PageAddress | undefined> {
    const sameLayout = this._context.generations.sameLayout();
    const isValid = () => sameLayout() && stillValid();
    let address: PageAddress | undefined = from;
    for (let i = 0; i < Math.abs(step) && address; i++) {
      address = await this._advanceOne(address, step > 0 ? 1 : -1, isValid);
    }
    return isValid() ? address : undefined;
  }

  private async _advanceOne(
    { section, page }: PageAddress,
    step: 1 | -1,
    isValid: () => boolean,
  ): Promise<PageAddress | undefined> {
    if (!isValid()) return undefined;
    if (step < 0 && page > 0) return { section, page: page - 1 };
    if (step > 0) {
      const { layout } = await this._sections.layOutPage(section, page + 1);
      if (!isValid()) return undefined;
      if (page + 1 < layout.pages.length) return { section, page: page + 1 };
    }
    const next = await this._sections.enterNeighbor(section, step);
    return next && { section: next.model.index, page: step > 0 ? 0 : next.layout.pages.length - 1 };
  }

  /** The same from what is laid out already; undecided where that doesn't say. */
  known(from: PageAddress, step: number): { readonly address: PageAddress | undefined; readonly decided: boolean } {
    const undecided = { address: undefined, decided: false };
    const forwards = step > 0;
    let { section, page } = from;
    for (let i = 0; i < Math.abs(step); i++) {
      const layout = this._sections.layout(section);
      if (!layout?.pages[page]) return undecided;
      page += forwards ? 1 : -1;
      if (layout.pages[page]) continue;
      if (forwards && !layout.complete) return undecided;
      const next = this._sections.neighbor(section, forwards ? 1 : -1);
      if (next === undefined) return { address: undefined, decided: true };
      const nextLayout = this._sections.layout(next);
      if (!nextLayout || !(forwards ? nextLayout.pages[0] : nextLayout.complete)) return undecided;
      section = next;
      page = forwards ? 0 : nextLayout.pages.length - 1;
    }
    return { address: { section, page }, decided: true };
  }

  /** A good guess that never waits and may point beyond what is laid out. */
  guess(from: PageAddress, step: number): PageAddress | undefined {
    let address: PageAddress | undefined = from;
    for (let i = 0; i < Math.abs(step) && address; i++) address = this._guessOne(address, step > 0 ? 1 : -1);
    return address;
  }

  private _guessOne({ section, page }: PageAddress, step: 1 | -1): PageAddress | undefined {
    if (step < 0 && page > 0) return { section, page: page - 1 };
    const layout = this._sections.layout(section);
    const count = this._pageCount(section);
    if (step > 0 && (count === undefined ? layout !== undefined : page + 1 < count)) return { section, page: page + 1 };
    const next = this._sections.neighbor(section, step);
    if (next === undefined || step > 0) return next === undefined ? undefined : { section: next, page: 0 };
    const pages = this._pageCount(next);
    return pages === undefined ? undefined : { section: next, page: Math.max(0, pages - 1) };
  }

  private _pageCount(section: number): number | undefined {
    const layout = this._sections.layout(section);
    return layout?.complete ? layout.pages.length : this._countedPages(section);
  }
}
