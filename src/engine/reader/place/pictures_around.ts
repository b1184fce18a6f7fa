import type { BlockLayout, PicturePlace } from '../../layout/block_layout.ts';
import type { PageLayout } from '../../layout/page_layout.ts';
import { contentTop } from '../../layout/paginator.ts';
import type { SectionLayout } from '../../layout/section_layout.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { Position } from './position.ts';
import type { Sections } from './sections.ts';

/** A stretch of a flow. */
interface Band {
  readonly top: number;
  readonly bottom: number;
}

interface PlacedPicture extends Band {
  readonly place: PicturePlace;
}

export interface PictureAround {
  readonly layout: SectionLayout;
  readonly place: PicturePlace;
  /** To what is on view, in screens; below 0 for what is on view itself. */
  readonly distance: number;
}

/** The pictures of all sections at hand, and how far they are from what is on view. */
export class PicturesAround {
  /** Looked up once: most chapters have no picture, and some have ten thousand paragraphs. */
  private readonly _placed = new WeakMap<SectionLayout, readonly PlacedPicture[]>();

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
    private readonly _position: Position,
  ) {}

  /** The nearest first, and of two as near the one ahead. */
  get nearestFirst(): PictureAround[] {
    // Pages or not, the distance is counted in one flow, in which each section stands below the one before.
    const layouts = [...this._book.layouts.layouts.values()].sort((a, b) => a.sectionIndex - b.sectionIndex);
    const tops = new Map<number, number>();
    let end = 0;
    for (const { sectionIndex, flowHeight } of layouts) {
      tops.set(sectionIndex, end);
      end += flowHeight;
    }
    const view = this._view(layouts, tops, end);
    const screen = this._sections.spec.contentHeight * this._pagesOnView;
    return layouts
      .filter(({ complete }) => complete)
      .flatMap((layout) => {
        const sectionTop = tops.get(layout.sectionIndex)!;
        return this._picturesIn(layout).map(({ place, top, bottom }) => {
          const gap = Math.max(sectionTop + top - view.bottom, view.top - sectionTop - bottom);
          // Heights are sums, which differ by less than a pixel when they mean the same.
          return { layout, place, distance: Math.round(gap) / screen };
        });
      })
      .reverse()
      .sort((a, b) => a.distance - b.distance);
  }

  /** Both pages of a spread are on view, also where the second one begins another section. */
  private _view(layouts: readonly SectionLayout[], tops: ReadonlyMap<number, number>, end: number): Band {
    const { section, scrollOffset } = this._position;
    if (this._context.geometry.value.flowing) {
      const top = (tops.get(section) ?? end) + scrollOffset;
      return { top, bottom: top + this._sections.spec.contentHeight };
    }
    const { page } = this._position.address;
    const pages = layouts.flatMap(({ sectionIndex, pages }) => {
      return sectionIndex < section ? [] : pages.slice(sectionIndex === section ? page : 0);
    });
    const topOf = (page: PageLayout | undefined) => (page ? tops.get(page.sectionIndex)! + topInFlow(page) : end);
    return { top: topOf(pages[0]), bottom: topOf(pages[this._pagesOnView]) };
  }

  private get _pagesOnView(): number {
    return this._context.geometry.value.layout.spread ? 2 : 1;
  }

  private _picturesIn(layout: SectionLayout): readonly PlacedPicture[] {
    let placed = this._placed.get(layout);
    if (!placed) this._placed.set(layout, (placed = layout.blocks.flatMap(picturesOf)));
    return placed;
  }
}

/** Where in its section's flow a page begins. */
function topInFlow({ fragments: [first] }: PageLayout): number {
  return first ? first.block.top + contentTop(first.block) + first.rect.top - first.offset.y : 0;
}

function picturesOf(block: BlockLayout): PlacedPicture[] {
  const cells = (block.table?.rows ?? []).flatMap((row) => row.cells);
  return [{ layout: block, top: contentTop(block) }, ...cells].flatMap(({ layout, top }) => {
    const origin = block.top + top;
    return layout.pictures.map((place) => {
      return { place, top: origin + place.rect.top, bottom: origin + place.rect.bottom };
    });
  });
}
