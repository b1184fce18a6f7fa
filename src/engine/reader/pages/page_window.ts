import { debugLog, describeError } from '../../../common/debug_log.ts';
import { afterFrame } from '../context/after_frame.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { PageAddress, Position } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';
import type { TurnDirection } from '../turn/turn_controller.ts';
import type { PagePictures } from './page_pictures.ts';
import type { PageWalk } from './page_walk.ts';

/** Has the pages ready that the next turn can lead to. */
export class PageWindow {
  constructor(
    private readonly _context: EngineContext,
    private readonly _sections: Sections,
    private readonly _position: Position,
    private readonly _walk: PageWalk,
    private readonly _pictures: PagePictures,
  ) {}

  /** One turn away, as far as that is known without waiting. */
  neighbor(direction: TurnDirection): PageAddress | undefined {
    const from = this._position.address;
    return this._steps(direction)
      .map((step) => this._walk.guess(from, step))
      .find((address) => address !== undefined);
  }

  /** One turn away, laid out if need be. Undefined past either end of the book, or when something else happened. */
  async target(direction: TurnDirection, stillValid: () => boolean): Promise<PageAddress | undefined> {
    const from = this._position.address;
    for (const step of this._steps(direction)) {
      const known = this._walk.known(from, step);
      const address = known.decided ? known.address : await this._walk.advance(from, step, stillValid);
      if (!stillValid()) return undefined;
      if (address) return address;
    }
    this._sections.reportUnreadableBeyond(from.section, direction === 'next' ? 1 : -1);
    return undefined;
  }

  /** The present page, and in a spread the one beside it. */
  async layOutPresent(): Promise<void> {
    await this._layOut(this._position.address, () => true);
  }

  /** After a move: has the neighbours ready, so that a turn can start at once. */
  async prepareAround(): Promise<void> {
    if (this._context.geometry.value.layout.spread) await this._prepareSpreads();
    else await this.paintNeighbors();
  }

  /** True when both the present page and the one to come can be shown. */
  async prepareTurn(direction: TurnDirection): Promise<boolean> {
    const present = this._position.address;
    const ready = this._known(direction);
    if (ready && this._pictures.isReady(present) && this._pictures.isReady(ready)) return true;
    const isCurrent = this._begin();
    try {
      const target = await this.target(direction, isCurrent);
      if (!target) return false;
      const sections = [...(await this._layOut(present, isCurrent)), ...(await this._layOut(target, isCurrent))];
      if (!isCurrent()) return false;
      this._sections.hold(sections);
      if (!this._pictures.isReady(present)) this._pictures.rebuildCurrent();
      return this._pictures.current !== undefined && this._pictures.at(target) !== undefined;
    } catch (error) {
      if (isCurrent()) debugLog(`Reader turn preparation: ${describeError(error)}`);
      return false;
    }
  }

  /** A spread can begin with any page, so its neighbours may have to be laid out first. */
  private async _prepareSpreads(): Promise<void> {
    const isCurrent = this._begin();
    const present = this._position.address;
    const sections = new Set([present.section]);
    await afterFrame();
    try {
      for (const step of [1, 2, 3, -1, -2]) {
        const address = await this._walk.advance(present, step, isCurrent);
        if (!isCurrent()) return;
        if (address) sections.add(address.section);
      }
    } catch (error) {
      if (isCurrent()) debugLog(`Reader spread preparation: ${describeError(error)}`);
      return;
    }
    this._sections.hold(sections);
    if (!this._pictures.isReady(present)) this._pictures.rebuildCurrent();
    await this.paintNeighbors();
  }

  /** As far as they are laid out. */
  async paintNeighbors(): Promise<void> {
    if (this._context.geometry.value.flowing) return;
    const stillShows = this._position.stillShows();
    for (const direction of ['next', 'prev'] as const) {
      await afterFrame();
      if (!stillShows()) return;
      const address = this.neighbor(direction);
      if (address) this._pictures.at(address);
    }
  }

  /** The page with the one that faces it in a spread. Answers their sections. */
  private async _layOut(address: PageAddress, isCurrent: () => boolean): Promise<number[]> {
    await this._sections.layOutPage(address.section, address.page);
    if (!this._context.geometry.value.layout.spread) return [address.section];
    const facing = await this._walk.advance(address, 1, isCurrent);
    return facing ? [address.section, facing.section] : [address.section];
  }

  /** Before the first page of a spread there may be only one page left. */
  private _steps(direction: TurnDirection): readonly number[] {
    const { spread } = this._context.geometry.value.layout;
    if (direction === 'next') return [spread ? 2 : 1];
    return spread ? [-2, -1] : [-1];
  }

  private _known(direction: TurnDirection): PageAddress | undefined {
    for (const step of this._steps(direction)) {
      const { address, decided } = this._walk.known(this._position.address, step);
      if (address || !decided) return address;
    }
    return undefined;
  }

  /** Overtakes earlier preparations. The check fails once anything that shows may have changed. */
  private _begin(): () => boolean {
    const { generations } = this._context;
    generations.windowStarted();
    const sameWindow = generations.sameWindow();
    const stillShows = this._position.stillShows();
    return () => sameWindow() && stillShows();
  }
}
