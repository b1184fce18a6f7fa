import { groupBy } from '../../../common/group_by.ts';
import { Cfi } from '../../cfi/cfi.ts';
import type { SectionLayout } from '../../layout/section_layout.ts';
import { AnnotationMarker, type AnnotationRanges } from '../../text/annotation_marker.ts';
import type { Sections } from '../place/sections.ts';

/** Where the reader's saved notes and excerpts lie in the sections that are laid out. */
export class MarkedRanges {
  private _bySection: ReadonlyMap<number, readonly Cfi[]> = new Map();
  /** With the number of blocks that were laid out when they were looked for. */
  private _found = new WeakMap<SectionLayout, { readonly blocks: number; readonly ranges: AnnotationRanges }>();

  constructor(private readonly _sections: Sections) {}

  /** Only ranges are marked; a text that is no position is left out. */
  set(cfis: readonly string[]): void {
    const ranges = [...new Set(cfis)].flatMap((text) => {
      const cfi = Cfi.tryParse(text);
      return cfi?.end && cfi.spineIndex >= 0 ? [cfi] : [];
    });
    this._bySection = groupBy(ranges, ({ spineIndex }) => spineIndex);
    this._found = new WeakMap();
  }

  /** Undefined for a section without marks or that isn't laid out. */
  rangesOf(section: number): AnnotationRanges | undefined {
    const cfis = this._bySection.get(section);
    const layout = this._sections.layout(section);
    const model = this._sections.model(section);
    if (!cfis || !layout || !model) return undefined;
    const blocks = layout.blocks.length;
    const known = this._found.get(layout);
    if (known?.blocks === blocks) return known.ranges;
    const ranges = AnnotationMarker.markLayout(layout, model.document, cfis);
    this._found.set(layout, { blocks, ranges });
    return ranges;
  }
}
