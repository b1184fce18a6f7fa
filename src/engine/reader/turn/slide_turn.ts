import type { Color } from '../../../common/color.ts';
import { type Size, rect } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import { type FlatPage, paintMovedPage } from './flat_page.ts';

/** One frame of two pages that move side by side. */
export class SlideTurnPainter {
  constructor(
    readonly currentPicture: FlatPage,
    readonly targetPicture: FlatPage,
    /** How far the current page has moved, to the right when positive. */
    readonly dx: number,
    readonly size: Size,
    readonly paperColor: Color,
  ) {}

  paint(canvas: Canvas): void {
    const { width, height } = this.size;
    canvas.save();
    canvas.clipRect(rect(0, 0, width, height));
    const targetX = this.dx + (this.dx > 0 ? -width : width);
    paintMovedPage(canvas, this.targetPicture, targetX, this.size, this.paperColor);
    paintMovedPage(canvas, this.currentPicture, this.dx, this.size, this.paperColor);
    canvas.restore();
  }
}
