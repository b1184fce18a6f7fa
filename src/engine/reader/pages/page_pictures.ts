import { rect } from '../../../common/geometry.ts';
import { Picture } from '../../../skia/picture.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { PageAddress, Position } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';
import type { PagePainting } from './page_painting.ts';
import type { PageWalk } from './page_walk.ts';

/** Pages of the present section that lie farther away are painted again when the reader comes near. */
const keptPages = 4;

interface Painted {
  readonly address: PageAddress;
  readonly picture: Picture;
  /** Of a spread: its second page will stay as it is, or there is none. */
  readonly complete: boolean;
}

/** The pictures of the pages around the reader, two in one where a spread shows. Owns all of them. */
export class PagePictures {
  private readonly _pages = new Map<string, Painted>();
  private readonly _spreads = new Map<string, Painted>();
  private _current: Picture | undefined;
  /** Shows while a new layout is on its way: an empty page would flash. */
  private _old: Picture | undefined;

  constructor(
    private readonly _context: EngineContext,
    private readonly _sections: Sections,
    private readonly _position: Position,
    private readonly _walk: PageWalk,
    private readonly _painting: PagePainting,
  ) {}

  /** What shows now. Valid until the next `pageVersion`, like every picture from here. */
  get current(): Picture | undefined {
    return this._current ?? this._old;
  }

  /** What shows at an address: the page, or the spread that begins with it. */
  at(address: PageAddress): Picture | undefined {
    return this._isSpread ? this._spreadAt(address) : this._pageAt(address);
  }

  /** Nothing is left to lay out or paint for the address. */
  isReady(address: PageAddress): boolean {
    return (this._isSpread ? this._spreads : this._pages).get(keyOf(address))?.complete === true;
  }

  /** For a new place, or when what the present pages show has changed. */
  rebuildCurrent(): void {
    this._dropSpreads();
    this._current = this._context.geometry.value.flowing ? undefined : this.at(this._position.address);
    this._old?.dispose();
    this._old = undefined;
    this._context.pagesChanged();
  }

  /** Paints everything anew, or all pages of one section. */
  repaint(section?: number): void {
    drop(this._pages, ({ address }) => section === undefined || address.section === section);
    this.rebuildCurrent();
  }

  /** The pages are gone; new ones will follow. */
  clear(): void {
    const { current } = this;
    const { view } = this._context.geometry.value;
    const isSameSize = current?.size.width === view.width && current.size.height === view.height;
    const old = current && isSameSize ? Picture.record(view, (canvas) => canvas.drawPicture(current)) : undefined;
    this.dispose();
    this._old = old;
  }

  /** Drops what is far from the present page; of other sections, all but those of the given ones. */
  dropFar(sections: ReadonlySet<number>): void {
    const present = this._position.address;
    drop(this._pages, ({ address: { section, page } }) =>
      section === present.section ? Math.abs(page - present.page) > keptPages : !sections.has(section),
    );
  }

  dispose(): void {
    this._dropSpreads();
    drop(this._pages, () => true);
    this._current = undefined;
    this._old?.dispose();
    this._old = undefined;
  }

  private get _isSpread(): boolean {
    return this._context.geometry.value.layout.spread;
  }

  private _pageAt(address: PageAddress): Picture | undefined {
    const known = this._pages.get(keyOf(address));
    if (known) return known.picture;
    const page = this._sections.layout(address.section)?.pages[address.page];
    if (!page) return undefined;
    const picture = this._painting.paint(address, page);
    this._pages.set(keyOf(address), { address, picture, complete: true });
    return picture;
  }

  private _spreadAt(address: PageAddress): Picture | undefined {
    const key = keyOf(address);
    const known = this._spreads.get(key);
    if (known && (known.complete || known.picture === this._current)) return known.picture;
    const first = this._pageAt(address);
    if (!first) return undefined;
    const next = this._walk.known(address, 1);
    const second = next.address && this._pageAt(next.address);
    const picture = this._joinPages(first, second);
    known?.picture.dispose();
    this._spreads.set(key, { address, picture, complete: next.decided && (!next.address || second !== undefined) });
    return picture;
  }

  private _joinPages(first: Picture, second: Picture | undefined): Picture {
    const { layout, view } = this._context.geometry.value;
    const { width, height } = layout.pageSize;
    const pages = this._painting.rtl ? [second, first] : [first, second];
    return Picture.record(view, (canvas) => {
      canvas.fill(this._painting.pageColor);
      pages.forEach((page, half) => {
        if (!page) return;
        canvas.save();
        canvas.translate(layout.leftInset + half * (width + layout.gap), 0);
        canvas.clipRect(rect(0, 0, width, height));
        canvas.drawPicture(page);
        canvas.restore();
      });
    });
  }

  private _dropSpreads(): void {
    drop(this._spreads, () => true);
  }
}

function keyOf({ section, page }: PageAddress): string {
  return `${section} ${page}`;
}

function drop(painted: Map<string, Painted>, isDropped: (each: Painted) => boolean): void {
  for (const [key, each] of painted) {
    if (!isDropped(each)) continue;
    each.picture.dispose();
    painted.delete(key);
  }
}
