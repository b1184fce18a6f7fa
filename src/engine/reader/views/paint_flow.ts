import { rect, type Size } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import type { PageFragment } from '../../layout/page_layout.ts';
import type { SectionLayout } from '../../layout/section_layout.ts';
import {
  paintFragmentImage,
  paintFragmentMarks,
  paintFragmentRule,
  paintFragmentText,
} from '../../paint/fragment_painter.ts';
import { paintReaderBackground } from '../../paint/reader_background.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import { paintMarks } from './paint_marks.ts';

/** Draws what a view shows of the present section's flow. The background stays in its place. */
export function paintFlow(canvas: Canvas, engine: ReaderEngine, view: Size, offset: number): void {
  const { paintSpec: spec, currentSectionLayout: layout, currentVocabRanges: marks } = engine;
  canvas.fill(spec.pageColor);
  // The text library may have gone since the last book, and with it the background's picture.
  if (!engine.isOpen) return;
  paintReaderBackground(canvas, view, spec.themeColor, spec.backgroundStyle, spec.backgroundImage);
  // On whole device pixels, as on pages: else the letters would look different with every step.
  const top = Math.round(offset * spec.dpr) / spec.dpr;
  for (const fragment of layout ? blocksOnView(layout, view, top) : []) {
    paintFragmentText(canvas, fragment, spec);
    paintFragmentImage(canvas, fragment, spec);
    paintFragmentRule(canvas, fragment, spec);
    const ranges = marks?.get(fragment.block.index);
    if (ranges) paintFragmentMarks(canvas, fragment, ranges, spec);
  }
  paintMarks(canvas, engine);
}

function blocksOnView({ blocks, spec }: SectionLayout, view: Size, offset: number): PageFragment[] {
  return blocks.flatMap((block) => {
    const top = spec.insets.top + block.top - offset;
    if (top > view.height || top + block.height < 0) return [];
    const { box, table } = block;
    const { margin, padding } = box.style;
    const isText = box.kind === 'paragraph';
    const origin = {
      x: spec.insets.left + margin.left + (box.kind === 'image' ? 0 : padding.left),
      y: top + (isText ? padding.top : 0),
    };
    // A table may have thousands of rows.
    const bands = table?.bands;
    const firstLine = bands ? bands.findIndex((band) => top + band.bottom >= 0) : 0;
    const lastLine = bands ? bands.findLastIndex((band) => top + band.top <= view.height) : block.lines.length - 1;
    if (firstLine < 0) return [];
    const area = rect(0, top, spec.width, block.height);
    return [{ block, firstLine, lastLine: Math.max(0, lastLine), offset: origin, rect: area }];
  });
}
