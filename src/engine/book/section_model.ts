import type { BlockBox } from '../box/boxes.ts';
import type { RDocument } from '../dom/node_tree.ts';
import type { SectionText } from '../dom/section_text.ts';

export interface EmbeddedFontFace {
  /** As written in the book's font-face rule. */
  readonly family: string;
  /** Archive path of the font file. */
  readonly path: string;
  readonly weight: number;
  readonly italic: boolean;
}

/** One section ready to be laid out. Never changes after it came from the worker. */
export interface SectionModel {
  readonly index: number;
  readonly document: RDocument;
  readonly text: SectionText;
  /** In document order; a layout's block index counts these. */
  readonly boxes: readonly BlockBox[];
  readonly fontFaces: readonly EmbeddedFontFace[];
  /** The section's own language, or the empty text. */
  readonly language: string;
}
