import type { Color } from '../../../common/color.ts';
import { type Size, rect } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import type { Picture } from '../../../skia/picture.ts';

/** What a turn shows of a page: its picture, or bare paper; through an opening, what lies under the canvas. */
export type FlatPage = Picture | 'opening' | undefined;

/** Covers all that the clip leaves open. */
export function paintFlatPage(canvas: Canvas, page: FlatPage, paperColor: Color): void {
  if (page === 'opening') {
    canvas.clear();
    return;
  }
  canvas.fill(paperColor);
  if (page) canvas.drawPicture(page);
}

/** The same for a page that has moved sideways, within its own edges. */
export function paintMovedPage(canvas: Canvas, page: FlatPage, x: number, size: Size, paperColor: Color): void {
  canvas.save();
  canvas.translate(x, 0);
  canvas.clipRect(rect(0, 0, size.width, size.height));
  paintFlatPage(canvas, page, paperColor);
  canvas.restore();
}
