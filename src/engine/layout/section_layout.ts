import type { Size } from '../../common/geometry.ts';
import type { BlockLayout } from './block_layout.ts';
import type { LayoutSpec } from './layout_spec.ts';
import type { PageLayout } from './page_layout.ts';

/** One section laid out for one spec. Grows while the layout runs. */
export interface SectionLayout {
  readonly sectionIndex: number;
  readonly spec: LayoutSpec;
  /** One for each of the section's boxes, in their order. */
  readonly blocks: readonly BlockLayout[];
  readonly pages: readonly PageLayout[];
  /** Pixels of the images whose size is known, by archive path. */
  readonly imageSizes: ReadonlyMap<string, Size>;
  /** Height of the continuous flow so far, its last bottom margin included. */
  readonly flowHeight: number;
  /** All blocks are laid out. */
  readonly complete: boolean;
}
