import { debugLog, describeError } from '../../common/debug_log.ts';
import type { Size } from '../../common/geometry.ts';
import type { SectionModel } from '../book/section_model.ts';
import type { BlockBox } from '../box/boxes.ts';
import { BlockLayout } from './block_layout.ts';
import type { LayoutSpec } from './layout_spec.ts';
import type { PageLayout } from './page_layout.ts';
import { Paginator } from './paginator.ts';
import type { PaintSpec } from './paint_spec.ts';
import type { SectionFonts } from './section_fonts.ts';
import { SectionLayouter } from './section_layouter.ts';

/** What must be known of a section before its first line can be broken. */
export interface SectionResources {
  /** Pixels of the images whose size is known, by archive path. */
  readonly imageSizes: ReadonlyMap<string, Size>;
  readonly fonts: SectionFonts;
}

/** One section laid out for one spec. Grows while the layout runs. */
export class SectionLayout {
  readonly sectionIndex: number;
  readonly spec: LayoutSpec;
  private readonly _isAside: boolean;
  private readonly _blocks: BlockLayout[] = [];
  private readonly _pages: PageLayout[] = [];
  private _resources: SectionResources | undefined;
  private _flowHeight = 0;
  private _complete = false;

  /** `isAside` says that only its pages are wanted: it is laid out faster, and slower to draw. */
  constructor(sectionIndex: number, spec: LayoutSpec, isAside = false) {
    this.sectionIndex = sectionIndex;
    this.spec = spec;
    this._isAside = isAside;
  }

  /** One for each of the section's boxes, in their order. */
  get blocks(): readonly BlockLayout[] {
    return this._blocks;
  }

  get pages(): readonly PageLayout[] {
    return this._pages;
  }

  /** Height of the continuous flow so far, its last bottom margin included. */
  get flowHeight(): number {
    return this._flowHeight;
  }

  /** All blocks are laid out. */
  get complete(): boolean {
    return this._complete;
  }

  /**
   * Lays out one block, or a table's row, at each step. `paint` is asked before each, as the colours may change
   * meanwhile. Blocks that are only `onTheWay` to a far place are laid out like those aside.
   */
  *steps(
    model: SectionModel,
    resources: SectionResources,
    paint: () => PaintSpec,
    onTheWay: () => boolean = () => false,
  ): Generator<void, void> {
    this._resources = resources;
    let colors = paint();
    let layouter = this._layouter(colors);
    const paginator = new Paginator(layouter.blockMargin, this._pages, this.sectionIndex, this.spec);
    try {
      for (const [index, box] of model.boxes.entries()) {
        if (colors !== paint()) {
          colors = paint();
          layouter = this._layouter(colors);
        }
        layouter.isQuick = this._isAside || onTheWay();
        const block = yield* layOutOrSkip(layouter, box, index);
        if (colors !== paint()) this._layouter(paint()).repaintBlock(block);
        this._blocks.push(block);
        paginator.addBlock(block);
        this._flowHeight = paginator.flowHeight;
        // Few of them show soon, and the library works faster in memory just freed.
        block.paragraph?.release();
        yield;
      }
    } finally {
      // Whatever happened, the reader gets the pages made so far.
      paginator.finish();
      this._complete = true;
    }
  }

  /** Gives the text other colours; nothing moves. */
  repaint(paint: PaintSpec): void {
    if (!this._resources) return;
    const layouter = this._layouter(paint);
    for (const block of this._blocks) layouter.repaintBlock(block);
  }

  /** Gives up texts and pictures; the geometry stays. */
  dispose(): void {
    for (const block of this._blocks) block.dispose();
  }

  toString(): string {
    const { sectionIndex, blocks, pages, complete } = this;
    return `SectionLayout(s${sectionIndex}, ${blocks.length} blocks, ${pages.length} pages, complete=${complete})`;
  }

  private _layouter(paint: PaintSpec): SectionLayouter {
    const { imageSizes, fonts } = this._resources!;
    return new SectionLayouter(this.spec, paint, imageSizes, fonts);
  }
}

/** A block that can't be laid out takes no room; the section goes on. */
function* layOutOrSkip(layouter: SectionLayouter, box: BlockBox, index: number): Generator<void, BlockLayout> {
  try {
    return yield* layouter.layoutBlock(box, index);
  } catch (error) {
    debugLog(`Block ${index} was left out: ${describeError(error)}`);
    return new BlockLayout(box, index, { height: 0 });
  }
}
