import type { PicturePlace } from '../../layout/block_layout.ts';
import type { SectionLayout } from '../../layout/section_layout.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { SessionCalls } from '../context/session_calls.ts';
import type { Position } from './position.ts';
import type { Sections } from './sections.ts';

/** Pages around the present one whose pictures may take the room of others. */
const nearPages = 3;

/** In blocks: farther than any of the present section. */
const otherSection = 1e6;

interface PictureInBlock {
  readonly block: number;
  readonly place: PicturePlace;
}

interface Wanted {
  readonly section: number;
  readonly place: PicturePlace;
  /** In blocks from the present page; pictures of other sections come after all of the present one's. */
  readonly distance: number;
  readonly isNear: boolean;
}

/** Fetches the pictures of the sections around the reader, those on view first, and keeps those when room is short. */
export class SectionImages {
  /** Looked up once: most chapters have no picture, and some have ten thousand paragraphs. */
  private readonly _places = new WeakMap<SectionLayout, readonly PictureInBlock[]>();
  /** What the browser can't draw, such as a drawing in SVG. */
  private readonly _undrawable = new Set<string>();
  private _isWanted = false;
  private _isFetching = false;

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
    private readonly _position: Position,
    private readonly _calls: SessionCalls,
  ) {}

  /** For a section that is laid out now, and whenever the reader has moved. */
  async fetch(): Promise<void> {
    this._isWanted = true;
    if (this._isFetching) return;
    this._isFetching = true;
    try {
      while (this._isWanted) {
        this._isWanted = false;
        await this._fetchAll();
      }
    } finally {
      this._isFetching = false;
    }
  }

  private async _fetchAll(): Promise<void> {
    const sameLayout = this._context.generations.sameLayout();
    const missing = this._all().filter(({ place }) => !place.image && !this._undrawable.has(place.path));
    // The pages on view are painted again as soon as their own pictures are there.
    for (const isNear of [true, false]) {
      const arrived = new Set<number>();
      for (const wanted of missing.filter((each) => each.isNear === isNear)) {
        if (!sameLayout() || (!isNear && this._isWanted)) return;
        if (await this._fetchOne(wanted)) arrived.add(wanted.section);
      }
      if (sameLayout()) for (const section of arrived) this._calls.repaint(section);
    }
  }

  private async _fetchOne({ section, place, distance, isNear }: Wanted): Promise<boolean> {
    const layout = this._sections.layout(section);
    const { contentWidth } = this._sections.spec;
    let isFull = false;
    const makeRoom = () => {
      isFull = !(isNear && this._releaseFarthest(distance));
      return !isFull;
    };
    const width = Math.round(contentWidth * this._context.geometry.value.devicePixelRatio);
    const image = await this._book.images.load(place.path, width, makeRoom);
    if (!layout || this._sections.layout(section) !== layout) return false;
    if (!image && !isFull) this._undrawable.add(place.path);
    place.image = image;
    return image !== undefined;
  }

  /** Gives up the image whose nearest use is the farthest, if that is farther away than the one to come. */
  private _releaseFarthest(than: number): boolean {
    const nearestUse = new Map<string, number>();
    const shown = this._all().filter(({ place }) => place.image);
    for (const { place, distance } of shown) if (!nearestUse.has(place.path)) nearestUse.set(place.path, distance);
    const [path, distance] = [...nearestUse].at(-1) ?? ['', 0];
    if (distance <= than) return false;
    for (const { place } of shown) if (place.path === path) place.image = undefined;
    this._book.images.release(path);
    return true;
  }

  /** Nearest first. */
  private _all(): Wanted[] {
    const present = this._position.address;
    const pages = this._sections.layout(present.section)?.pages ?? [];
    const near = pages.slice(Math.max(0, present.page - 1), present.page + nearPages).flatMap((page) => page.fragments);
    const nearBlocks = new Set(near.map(({ block }) => block.index));
    const first = pages[present.page]?.fragments[0]?.block.index ?? 0;
    return [...this._book.layouts.layouts.values()]
      .filter(({ complete }) => complete)
      .flatMap((layout) => {
        const section = layout.sectionIndex;
        const away = Math.abs(section - present.section);
        return this._placesIn(layout).map(({ block, place }) => ({
          section,
          place,
          distance: away === 0 ? Math.abs(block - first) : otherSection * away + block,
          isNear: away === 0 && nearBlocks.has(block),
        }));
      })
      .sort((a, b) => a.distance - b.distance);
  }

  private _placesIn(layout: SectionLayout): readonly PictureInBlock[] {
    let places = this._places.get(layout);
    if (!places) {
      places = layout.blocks.flatMap((block) => block.allPictures.map((place) => ({ block: block.index, place })));
      this._places.set(layout, places);
    }
    return places;
  }
}
