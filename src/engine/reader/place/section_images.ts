import { rectWidth, type Size } from '../../../common/geometry.ts';
import { bytesIn, imageResourceLimits } from '../../layout/image_store.ts';
import type { SectionLayout } from '../../layout/section_layout.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { SessionCalls } from '../context/session_calls.ts';
import type { PictureAround, PicturesAround } from './pictures_around.ts';

/** How large each picture is to be in memory, by path. Those that got no room are left out. */
type Plan = ReadonlyMap<string, { readonly targetWidth: number; readonly size: Size }>;

interface Missing {
  readonly path: string;
  /** To the nearest of its places. */
  readonly distance: number;
  readonly plan: Plan;
  /** Of which it is one. */
  readonly pictures: readonly PictureAround[];
}

/** Gives the memory that pictures may take to those nearest to what is on view, whatever moved the reader. */
export class SectionImages {
  /** What the browser can't draw, such as a drawing in SVG. */
  private readonly _undrawable = new Set<string>();
  /** With pictures that have come since their pages were painted. */
  private readonly _unpainted = new Set<SectionLayout>();
  private _isFetching = false;

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _around: PicturesAround,
    private readonly _calls: SessionCalls,
  ) {}

  /** For a section that is laid out now, and whenever the reader has moved. */
  async fetch(): Promise<void> {
    this._paint();
    // The one under way looks around anew after each picture.
    if (this._isFetching) return;
    this._isFetching = true;
    try {
      let missing = this._nearestMissing();
      while (missing) {
        await this._load(missing);
        const next = this._nearestMissing();
        // The pages on view don't wait for the pictures of others, nor those a turn away for the rest.
        if (!next || turnsAway(next) > turnsAway(missing)) this._paint();
        missing = next;
      }
    } finally {
      this._isFetching = false;
    }
  }

  private _nearestMissing(): Missing | undefined {
    const pictures = this._around.nearestFirst;
    const plan = this._plan(pictures);
    const isMissing = ({ place: { path, image } }: PictureAround) =>
      (image?.width ?? 0) < (plan.get(path)?.size.width ?? 0);
    const nearest = pictures.find(isMissing);
    if (!nearest) return undefined;
    return { path: nearest.place.path, distance: nearest.distance, plan, pictures };
  }

  /** Each place in turn gets room for a picture as wide as it shows, until there is none left. */
  private _plan(nearestFirst: readonly PictureAround[]): Plan {
    const { devicePixelRatio } = this._context.geometry.value;
    const plan = new Map<string, { targetWidth: number; size: Size }>();
    let room = imageResourceLimits.maxDecodedBytes;
    for (const { path, rect } of nearestFirst.map(({ place }) => place)) {
      const targetWidth = Math.ceil(rectWidth(rect) * devicePixelRatio);
      const planned = plan.get(path);
      if (targetWidth <= (planned?.targetWidth ?? 0) || this._undrawable.has(path)) continue;
      const size = this._book.images.loadedSize(path, targetWidth);
      if (!size) continue;
      room -= bytesIn(size) - (planned ? bytesIn(planned.size) : 0);
      if (room < 0) break;
      plan.set(path, { targetWidth, size });
    }
    return plan;
  }

  private async _load(missing: Missing): Promise<void> {
    const { path, plan, pictures } = missing;
    const { targetWidth, size } = plan.get(path)!;
    this._makeRoom(missing, size);
    const image = await this._book.images.load(path, targetWidth);
    const shown = pictures.filter(({ layout, place }) => place.path === path && this._isAtHand(layout));
    if (!image && shown.length > 0) this._undrawable.add(path);
    for (const { layout, place } of image ? shown : []) {
      place.image = image;
      this._unpainted.add(layout);
    }
  }

  /** What is larger than planned, or not planned at all, stays until its room is needed. */
  private _makeRoom({ path, plan, pictures }: Missing, size: Size): void {
    const { images } = this._book;
    const hasRoom = images.hasRoomFor(size);
    const inTheWay = new Set<string>();
    for (const [held, { width }] of images.decoded) {
      const isTooLarge = width > (plan.get(held)?.size.width ?? 0);
      if (held === path ? width < size.width : isTooLarge && !hasRoom) inTheWay.add(held);
    }
    // Together: a jump through a table may give up hundreds, and each look through all places takes a while.
    if (inTheWay.size > 0) for (const { place } of pictures) if (inTheWay.has(place.path)) place.image = undefined;
    for (const held of inTheWay) images.release(held);
  }

  private _paint(): void {
    const layouts = [...this._unpainted].filter((layout) => this._isAtHand(layout));
    this._unpainted.clear();
    for (const { sectionIndex } of layouts) this._calls.repaint(sectionIndex);
  }

  private _isAtHand(layout: SectionLayout): boolean {
    return this._book.layouts.layoutOf(layout.sectionIndex) === layout;
  }
}

/** 0 for what is on view; whatever lies beyond the next turn counts as two. */
function turnsAway({ distance }: Missing): number {
  if (distance < 0) return 0;
  return distance < 1 ? 1 : 2;
}
