import type { Offset, Rect } from '../../common/geometry.ts';
import type { BlockLayout } from './block_layout.ts';
import type { ParaOffset } from './text_map.ts';

/** A place in laid-out text. */
export interface Anchor {
  readonly section: number;
  /** Index of the block in the section. */
  readonly block: number;
  /** In a table the index of a band. A picture or a rule begins at 0 and ends at 1. */
  readonly offset: ParaOffset;
}

/** Below zero when `a` comes first in the book, above when `b` does. */
function compareAnchors(a: Anchor, b: Anchor): number {
  return a.section - b.section || a.block - b.block || a.offset - b.offset;
}

/** The part of one block on one page. */
export interface PageFragment {
  readonly block: BlockLayout;
  /** Lines, or bands of a table; both 0 for a picture or a rule. */
  readonly firstLine: number;
  readonly lastLine: number;
  /** Where the block's content is drawn from: a text's paragraph, or the block's top. */
  readonly offset: Offset;
  /** The band of the page that it may paint into. */
  readonly rect: Rect;
}

/** A page holds the anchors from `start` up to but not including `end`. */
export interface PageLayout {
  readonly sectionIndex: number;
  /** Within the section. */
  readonly pageIndex: number;
  readonly fragments: readonly PageFragment[];
  readonly start: Anchor;
  /** Equals `start` until the next page has its first fragment, or the section is complete. */
  readonly end: Anchor;
}

/** The index of the page that holds the anchor. */
export function pageIndexOfIn(pages: readonly PageLayout[], anchor: Anchor): number | undefined {
  return pages.find((page) => compareAnchors(page.start, anchor) <= 0 && compareAnchors(anchor, page.end) < 0)
    ?.pageIndex;
}
