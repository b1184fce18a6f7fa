/*
 * Works out which text is on view, where its lines and ranges lie, and what is at a point. It
 * keeps no results: each answer is derived from the current position, geometry and section
 * layouts. The fragments of the page, spread or scrolled stretch are the base on which lines and
 * boxes are measured. Hit tests go to a newly made tester, which calls back to find a block's
 * section and resolve its links, and what it finds is sent out as an event.
 */
import {
  type Offset,
  type Rect,
  rect,
  rectWidth,
  shiftRect,
  boundingRect,
  groupLineRects,
} from '../../../common/geometry.ts';
import { ResourceResolver } from '../../book/resource_resolver.ts';
import type { ReadingPlace } from '../../cfi/reading_place.ts';
import { isExternal, splitHref } from '../../dom/links.ts';
import type { BlockLayout } from '../../layout/block_layout.ts';
import type { PageFragment } from '../../layout/page_layout.ts';
import type { TextRange } from '../../text/reading_text.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { HitGranularity, HitMessage, IsOneWord } from '../context/hit_message.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { PageWalk } from '../pages/page_walk.ts';
import { flowFragments, lineOfPlace, showsLine } from '../place/layout_place.ts';
import type { PageAddress, Position } from '../place/position.ts';
import type { Sections } from '../place/sections.ts';
import { leastOverlap, rangeBoxes, textFragmentsOf } from '../place/text_fragments.ts';
import { type HitResult, HitTester, type VisibleSection } from './hit_tester.ts';

/** The text on view, and what lies at a point of it. */
export class VisibleText {
  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
    private readonly _position: Position,
    private readonly _walk: PageWalk,
  ) {}

  /** In view coordinates. */
  get fragments(): readonly PageFragment[] {
    const { flowing, layout } = this._context.geometry.value;
    if (flowing) {
      const section = this._sections.layout(this._position.section);
      return section ? flowFragments(section, this._position.scrollOffset) : [];
    }
    return this._addresses.flatMap((address, i) => {
      // Addresses come in reading order, so in a right-to-left spread the first takes the right
      // half. With an inset of 20, pages 400 wide and a gap of 40, the halves start at 20 and 460.
      const half = this._book.info.rtl ? 1 - i : i;
      const x = layout.spread ? layout.leftInset + half * (layout.pageSize.width + layout.gap) : 0;
      // Both assertions rest on `_addresses`, which leaves out any page that has no layout.
      const { fragments } = this._sections.layout(address.section)!.pages[address.page]!;
      return x === 0 ? fragments : fragments.map((fragment) => moved(fragment, x));
    });
  }

  /** The text lines on view from top to bottom, page by page. */
  get lineRects(): readonly Rect[] {
    const { layout, view } = this._context.geometry.value;
    const lines = textFragmentsOf(this.fragments).flatMap(({ block, firstLine, lastLine, offset }) =>
      block.lines.slice(firstLine, lastLine + 1).map(({ left, width, baseline, ascent, height }) => {
        return rect(offset.x + left, offset.y + baseline - ascent, width, height);
      }),
    );
    const seen = lines.filter((line) => rectWidth(line) >= 1);
    if (!layout.spread) return groupLineRects(seen);
    // Compares the line's middle with the view's, both doubled: a line from 100 to 300 in a view
    // 900 wide gives 400, so it is on the left. Each page is grouped by itself, to keep lines at
    // the same height on facing pages apart.
    const isLeft = (line: Rect) => line.left + line.right < view.width;
    const pages = [groupLineRects(seen.filter(isLeft)), groupLineRects(seen.filter((line) => !isLeft(line)))];
    return (this._book.info.rtl ? pages.reverse() : pages).flat();
  }

  tester(fragments: readonly PageFragment[]): HitTester {
    return new HitTester({
      fragments,
      segmenter: this._context.segmenter,
      bookLanguage: this._book.language,
      sectionOf: (block) => this._sectionOf(block),
      // Only the path counts: `a.xhtml#n1` is in the book when the spine has `a.xhtml`.
      isInBook: (href) => this._book.info.spine.some((item) => item.href === splitHref(href).path),
      stillShows: this._position.stillShows(),
    });
  }

  /** Marks the text that was hit and tells of it. Undefined when there is none, or another page shows by then. */
  async hit(
    fragments: readonly PageFragment[],
    point: Offset,
    granularity: HitGranularity,
    isOneWord?: IsOneWord,
  ): Promise<HitMessage | undefined> {
    const found = await this.tester(fragments).hit(point, granularity, isOneWord);
    if (!found) return undefined;
    // The mark is set before the event goes out, and neither happens when nothing was found.
    this._context.highlights.showHit(found.boxes);
    const hit = messageOf(found);
    this._context.events.emit({ kind: 'hit', hit });
    return hit;
  }

  /** Tells of the word at a point, if there is one. */
  async touchWord(point: Offset, isOneWord?: IsOneWord): Promise<void> {
    // Unlike `hit`, this tests what is on view now and leaves no mark.
    const found = await this.tester(this.fragments).hit(point, 'word', isOneWord);
    if (found) this._context.events.emit({ kind: 'wordTouched', hit: messageOf(found) });
  }

  /**
   * Whether the line that holds a place is on view. False as well when the section has no model or
   * layout, or the place has no line.
   */
  shows(section: number, place: ReadingPlace): boolean {
    const model = this._sections.model(section);
    const layout = this._sections.layout(section);
    const line = model && layout && lineOfPlace(model, layout, place);
    if (!line) return false;
    if (this._context.geometry.value.flowing) {
      const { section: present, scrollOffset } = this._position;
      const end = scrollOffset + layout.spec.contentHeight;
      // The line must reach into the window by more than `leastOverlap` at either edge. Scrolled
      // to 1000 with a content height of 800, its bottom must lie below 1000 plus that overlap and
      // its top above 1800 minus it.
      return section === present && line.bottom > scrollOffset + leastOverlap && line.top < end - leastOverlap;
    }
    return this._addresses.some(
      (address) => address.section === section && showsLine(layout.pages[address.page]!.fragments, line),
    );
  }

  /** Where a range of a paragraph's text shows now. */
  boxesOf(section: number, leaf: number, range: TextRange): readonly Rect[] {
    // Leaves are numbered within their section, and a spread can show two sections, so the leaf
    // alone would not tell which paragraph is meant. A range that is not on view gives an empty
    // list.
    return textFragmentsOf(this.fragments)
      .filter(({ block, box }) => box.leaf === leaf && this._sectionOf(block)?.model.index === section)
      .flatMap((fragment) => rangeBoxes(fragment, range));
  }

  /** The page on view, and in a spread the one beside it. */
  private get _addresses(): readonly PageAddress[] {
    const { address } = this._position;
    const both = this._context.geometry.value.layout.spread ? [address, this._walk.guess(address, 1)] : [address];
    // The guessed neighbour can be undefined, and a section can lack a layout or that page.
    // Dropping these here lets `fragments` and `shows` index the pages directly.
    return both.filter(
      (each) => each !== undefined && this._sections.layout(each.section)?.pages[each.page],
    ) as PageAddress[];
  }

  private _sectionOf(block: BlockLayout): VisibleSection | undefined {
    for (const { section } of [this._position, ...this._addresses]) {
      const model = this._sections.model(section);
      const own = this._sections.layout(section)?.blocks[block.index];
      // An index says nothing of its section, so the block must be the very same object. A table
      // cell has a layout of its own, for which the table's rows are searched. A block from a
      // layout since replaced matches nothing.
      const isHere =
        own === block || own?.table?.rows.some(({ cells }) => cells.some(({ layout }) => layout === block));
      if (!model || !isHere) continue;
      return { model, mapper: this._sections.mapper(model), resolveHref: (href) => this._resolve(section, href) };
    }
    return undefined;
  }

  /**
   * Makes a link relative to its section's document into a path within the book. In
   * `text/one.xhtml`, `#n3` has an empty path and becomes `text/one.xhtml#n3`; external links pass
   * unchanged.
   */
  private _resolve(section: number, href: string): string {
    if (isExternal(href)) return href;
    const { path, fragment } = splitHref(href);
    const document = this._book.info.spine[section]!.href;
    const target = path === '' ? document : ResourceResolver.resolve(document, path);
    return fragment === undefined ? target : `${target}#${fragment}`;
  }
}

function messageOf(found: HitResult): HitMessage {
  // Without boxes there is nothing to bound, so the rect of the hit itself stands in.
  const { left, top, right, bottom } = boundingRect(found.boxes) ?? found.rect;
  return {
    kind: found.granularity,
    text: found.text,
    context: found.context,
    language: found.language,
    cfi: found.cfi,
    rect: { x: left, y: top, width: right - left, height: bottom - top },
    ranges: found.range ? [found.range] : [],
  };
}

function moved(fragment: PageFragment, x: number): PageFragment {
  const { offset, rect: band } = fragment;
  // Offset and rect move together, or lines would no longer match the band that bounds them. The
  // copy matters: the fragment belongs to the section's layout, and moving it in place would shift
  // it again at every read.
  return { ...fragment, offset: { x: offset.x + x, y: offset.y }, rect: shiftRect(band, x, 0) };
}
