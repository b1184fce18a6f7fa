import type { Offset } from '../../../common/geometry.ts';
import type { HitGranularity } from '../context/hit_message.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import type { LinkHit } from '../text/hit_tester.ts';
import { TapCounter } from './fingers/tap_counter.ts';
import type { HostRef } from './reader_view_host.ts';
import { unchanged } from './turn_place.ts';

/** Share of the width on either side in which a tap turns the page. */
const edgeZone = 0.12;
const tapWindow = 380;
const tapSlop = 60;
const granularities: readonly HitGranularity[] = ['word', 'sentence', 'paragraph'];

export type PageEdge = 'left' | 'right';
export type TapTarget = HitGranularity | 'link';

/** Decides what a tap on the text does: hide the bars, follow a link, turn the page, or take a piece of the text. */
export class TextTaps {
  private readonly _counter = new TapCounter(
    tapWindow,
    tapSlop,
    (count, position) => void this._settled(count, position),
  );
  /** Whether what showed at the last tap still shows. */
  private _stillShows = () => true;
  private _isDisposed = false;

  constructor(
    private readonly _engine: ReaderEngine,
    private readonly _host: HostRef,
    private readonly _width: () => number,
    /** Without it, taps near the edges do nothing. It must do its work only while `isSamePage` holds. */
    private readonly _tapEdge?: { turn(edge: PageEdge): void; samePage(): () => boolean },
  ) {}

  tap(position: Offset, time: number): void {
    void this._tap(position, time);
  }

  /** For a key, which says at once what it means. */
  async take(position: Offset, target: TapTarget): Promise<void> {
    if (this._togglesBars()) return;
    if (target !== 'link') return void (await this._engine.performHit(position, target));
    const link = this._linkAt(position);
    if (link) await this._follow(link);
  }

  /** Forgets taps that may become a double or triple one. */
  cancel(): void {
    this._counter.cancel();
  }

  dispose(): void {
    this._isDisposed = true;
    this.cancel();
  }

  private async _tap(position: Offset, time: number): Promise<void> {
    const { _engine: engine, _tapEdge: tapEdge } = this;
    if (this._togglesBars()) return;
    const stillShows = this._showing();
    const link = this._linkAt(position);
    if (link) return this._follow(link);
    const edge = this._edgeAt(position);
    if (edge) {
      const isSamePage = tapEdge?.samePage();
      if (!tapEdge || !isSamePage) return;
      if (!(await this._hasWordAt(position))) {
        if (!isSamePage()) return;
        this.cancel();
        tapEdge.turn(edge);
        return;
      }
    }
    if (this._isDisposed) return;
    if (!this._stillShows()) this.cancel();
    this._stillShows = stillShows;
    this._counter.tap(position, time);
    await engine.touchWord(position);
  }

  private _togglesBars(): boolean {
    const toggles = this._engine.autoPageActive || this._engine.chromeVisible;
    if (toggles) this._engine.requestUiToggle();
    return toggles;
  }

  private _showing(): () => boolean {
    return unchanged(() => {
      const { book, layoutSignature, sectionIndex, pageIndex, scrollOffset } = this._engine;
      return [book, layoutSignature, sectionIndex, pageIndex, scrollOffset];
    });
  }

  /** No further tap can join these. */
  private async _settled(count: number, position: Offset): Promise<void> {
    if (!this._stillShows()) return;
    const hit = await this._engine.performHit(position, granularities[count - 1]!);
    if (!hit && count === 1) this._engine.requestUiToggle();
  }

  private async _follow({ href, isFootnote }: LinkHit): Promise<void> {
    const text = isFootnote ? await this._engine.footnoteText(href) : undefined;
    if (this._isDisposed) return;
    if (text) this._host.current.showFootnote(text);
    else await this._engine.goToHref(href);
  }

  private _edgeAt({ x }: Offset): PageEdge | undefined {
    const width = this._width();
    const share = width > 0 ? x / width : 0.5;
    if (share < edgeZone) return 'left';
    return share > 1 - edgeZone ? 'right' : undefined;
  }

  /** What can't be read is no link. */
  private _linkAt(position: Offset): LinkHit | undefined {
    try {
      const fragments = this._engine.visibleFragments;
      return fragments.length > 0 ? this._engine.createHitTester(fragments).linkAt(position) : undefined;
    } catch {
      return undefined;
    }
  }

  private async _hasWordAt(position: Offset): Promise<boolean> {
    try {
      const fragments = this._engine.visibleFragments;
      if (fragments.length === 0) return false;
      return (await this._engine.createHitTester(fragments).hit(position, 'word')) !== undefined;
    } catch {
      return false;
    }
  }
}
