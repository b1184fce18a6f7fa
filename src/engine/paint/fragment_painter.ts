import { clamp } from '../../common/clamp.ts';
import { type Color, withAlpha } from '../../common/color.ts';
import { type Offset, type Rect, rectHeight, rectWidth, shiftRect } from '../../common/geometry.ts';
import type { Canvas } from '../../skia/canvas.ts';
import type { Paragraph } from '../../skia/paragraph.ts';
import type { PicturePlace } from '../layout/block_layout.ts';
import type { PageFragment } from '../layout/page_layout.ts';
import type { PaintSpec } from '../layout/paint_spec.ts';
import { cellFragmentsOf } from '../layout/table_bands.ts';
import type { BlockRange } from '../text/annotation_marker.ts';
import { type SmallText, smallLineHeight } from './small_text.ts';

const dash = 3;
const gap = 2;

/** Draws the fragment's lines or cells with the pictures in them. What belongs to other pages is cut off. */
export function paintFragmentText(canvas: Canvas, fragment: PageFragment, spec: PaintSpec): void {
  const { block, offset, firstLine, lastLine } = fragment;
  if (block.paragraph) {
    // Text that is cut is drawn by itself; all other text of a page goes to the graphics processor at once.
    const isCut = firstLine > 0 || lastLine < block.lines.length - 1;
    if (isCut) {
      canvas.save();
      canvas.clipRect(fragment.rect);
    }
    paintParagraph(canvas, block.paragraph, block.pictures, offset, spec);
    if (isCut) canvas.restore();
  }
  for (const cell of block.table ? cellFragmentsOf(fragment) : []) {
    // Letters may lean out of their cell.
    const { left, right } = fragment.rect;
    paintFragmentText(canvas, { ...cell, rect: { ...cell.rect, left, right } }, spec);
  }
}

/** Draws an image block's picture, or its outline and what it would show until the image has come. */
export function paintFragmentImage(canvas: Canvas, fragment: PageFragment, spec: PaintSpec, text?: SmallText): void {
  const { box, pictures } = fragment.block;
  const picture = pictures[0];
  if (box.kind !== 'image' || !picture) return;
  const target = paintPicture(canvas, picture, fragment.offset, spec);
  const alt = box.alt?.trim();
  const size = 13;
  const maxLines = Math.min(4, Math.floor(rectHeight(target) / smallLineHeight(size)));
  if (picture.image || !alt || !text || rectWidth(target) <= 8 || maxLines < 1) return;
  const style = { size, color: withAlpha(spec.textColor, 0.7), align: 'center', maxLines } as const;
  const words = text.layOut(alt, style, rectWidth(target) - 8);
  if (!words) return;
  const y = target.top + clamp((rectHeight(target) - words.height) / 2, 2, rectHeight(target));
  canvas.drawParagraph(words, target.left + 4, y);
  words.dispose();
}

/** Draws a rule block as a line between equal margins. */
export function paintFragmentRule(canvas: Canvas, { block, offset, rect }: PageFragment, spec: PaintSpec): void {
  if (block.box.kind !== 'rule') return;
  const { x, y } = offset;
  canvas.drawLines([x, y + 0.5, rect.right - x, y + 0.5], withAlpha(spec.textColor, 0.3), 1);
}

/** Underlines the marked ranges of the block's text, as far as the fragment shows them. */
export function paintFragmentMarks(
  canvas: Canvas,
  fragment: PageFragment,
  ranges: readonly BlockRange[],
  spec: PaintSpec,
): void {
  const { block, offset, rect, firstLine, lastLine } = fragment;
  for (const cell of block.table ? cellFragmentsOf(fragment) : []) {
    const own = ranges.filter((range) => range.cell === cell.block.box.leaf);
    if (own.length > 0) paintFragmentMarks(canvas, cell, own, spec);
  }
  const { paragraph, lines, textMap } = block;
  const first = lines[firstLine];
  const last = lines[lastLine];
  if (!paragraph || !first || !last) return;
  const dashes: number[] = [];
  for (const range of ranges) {
    const start = Math.max(textMap.blockToPara(range.start), first.start);
    const end = Math.min(textMap.blockToPara(range.end), last.end);
    for (const box of paragraph.boxesFor(start, end)) {
      const y = vocabUnderlineY(paragraph, box) + offset.y;
      const right = Math.min(box.right + offset.x, rect.right);
      for (let x = Math.max(box.left + offset.x, rect.left); x < right; x += dash + gap) {
        dashes.push(x, y, Math.min(x + dash, right), y);
      }
    }
  }
  canvas.drawLines(dashes, spec.accent60, 2);
}

/** Where a box of a paragraph's text is underlined: below the baseline of the line that it shares most height with. */
export function vocabUnderlineY(paragraph: Paragraph, box: Rect): number {
  let most = -Infinity;
  let y = box.bottom;
  for (const { baseline, ascent, descent } of paragraph.lines) {
    const shared = Math.min(box.bottom, baseline + descent) - Math.max(box.top, baseline - ascent);
    if (shared <= most) continue;
    most = shared;
    y = baseline;
  }
  return y + 2;
}

function paintParagraph(
  canvas: Canvas,
  paragraph: Paragraph,
  pictures: readonly PicturePlace[],
  origin: Offset,
  spec: PaintSpec,
): void {
  canvas.drawParagraph(paragraph, origin.x, origin.y);
  for (const picture of pictures) paintPicture(canvas, picture, origin, spec);
}

function paintPicture(canvas: Canvas, { rect, image }: PicturePlace, origin: Offset, spec: PaintSpec): Rect {
  const target = shiftRect(rect, origin.x, origin.y);
  if (image) {
    // Of one pixel are only invisible pictures that hold others apart.
    const isDrawing = image.width > 1 && image.height > 1;
    if (spec.pictureGround !== undefined && isDrawing) paintGround(canvas, target, spec.pictureGround);
    canvas.drawImage(image, target);
  } else {
    canvas.strokeRect(target, withAlpha(spec.textColor, 0.3), 1);
  }
  return target;
}

/** Shows through the transparent parts of a picture. So much smaller that it can't stand out around any other. */
function paintGround(canvas: Canvas, { left, top, right, bottom }: Rect, color: Color): void {
  const inner = { left: left + 0.5, top: top + 0.5, right: right - 0.5, bottom: bottom - 0.5 };
  const radius = Math.min(4, rectWidth(inner) / 6, rectHeight(inner) / 6);
  if (radius > 0) canvas.drawRoundRect(inner, radius, color);
}
