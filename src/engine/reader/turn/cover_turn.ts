import { clamp } from '../../../common/clamp.ts';
import { type Color, withAlpha } from '../../../common/color.ts';
import { type Size, rect } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import { type FlatPage, paintFlatPage, paintMovedPage } from './flat_page.ts';
import type { TurnDirection } from './turn_controller.ts';

/** Where the moving page is, and how dark the one below it. */
export class CoverTurnLayout {
  readonly p: number;

  constructor(
    readonly direction: TurnDirection,
    progress: number,
    readonly width: number,
    readonly rtl: boolean,
  ) {
    this.p = clamp(progress, 0, 1);
  }

  /** The page leaves for the next one; a previous one comes from where it left. */
  get topX(): number {
    const away = this.direction === 'next' ? this.p : 1 - this.p;
    return (this.rtl ? away : -away) * this.width;
  }

  get dimAlpha(): number {
    return this.direction === 'next' ? 0.4 - 0.3 * this.p : 0.1 + 0.3 * this.p;
  }
}

/** One frame of a page that moves off or onto the one below it, which lies still and dimmed. */
export class CoverTurnPainter {
  readonly layout: CoverTurnLayout;

  constructor(
    readonly currentPicture: FlatPage,
    readonly targetPicture: FlatPage,
    direction: TurnDirection,
    progress: number,
    readonly size: Size,
    readonly paperColor: Color,
    rtl: boolean,
  ) {
    this.layout = new CoverTurnLayout(direction, progress, size.width, rtl);
  }

  paint(canvas: Canvas): void {
    const { direction, p, topX, dimAlpha } = this.layout;
    const leaves = direction === 'next';
    const area = rect(0, 0, this.size.width, this.size.height);
    canvas.save();
    canvas.clipRect(area);
    paintFlatPage(canvas, leaves ? this.targetPicture : this.currentPicture, this.paperColor);
    // The last of the moving page takes the shade along, so that none is left at the end to vanish at once.
    const covered = leaves ? 1 - p : p;
    canvas.drawRect(area, withAlpha(0xff000000, dimAlpha * clamp(10 * covered, 0, 1)));
    paintMovedPage(canvas, leaves ? this.currentPicture : this.targetPicture, topX, this.size, this.paperColor);
    canvas.restore();
  }
}
