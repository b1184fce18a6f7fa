/*
 * Records one page as a picture that can be drawn later, from the fragments that layout has
 * placed. The order of the steps is the order of the layers: background, text, images and rules,
 * underlines, then header and footer. Fragments bring their own positions, while header and footer
 * get theirs from the geometry, once their height is known.
 */
import { clamp } from '../../common/clamp.ts';
import { withAlpha } from '../../common/color.ts';
import type { Size } from '../../common/geometry.ts';
import type { Canvas } from '../../skia/canvas.ts';
import type { Paragraph } from '../../skia/paragraph.ts';
import { Picture } from '../../skia/picture.ts';
import type { PageLayout } from '../layout/page_layout.ts';
import type { PaintSpec } from '../layout/paint_spec.ts';
import type { AnnotationRanges } from '../text/annotation_marker.ts';
import { paintFragmentImage, paintFragmentMarks, paintFragmentRule, paintFragmentText } from './fragment_painter.ts';
import { paintReaderBackground } from './reader_background.ts';
import { SmallText } from './small_text.ts';

/** Where things are on a page. */
export interface PagePainterGeometry {
  /** Of one page; in a spread of one half. */
  readonly pageSize: Size;
  /** What the system covers above and below. */
  readonly safeTop: number;
  readonly safeBottom: number;
  /** From the page's edges to its text. */
  readonly insetTop: number;
  readonly insetBottom: number;
  readonly insetLeft: number;
  readonly insetRight: number;
}

/** Records laid-out pages as pictures. */
export class PagePainter {
  readonly geometry: PagePainterGeometry;
  private readonly _smallText: SmallText;

  constructor(geometry: PagePainterGeometry, smallText = new SmallText()) {
    this.geometry = geometry;
    this._smallText = smallText;
  }

  /** `marks` are underlined; an empty header or footer is left out. The caller owns the picture. */
  paint(
    page: PageLayout,
    spec: PaintSpec,
    marks: AnnotationRanges | undefined,
    footer: string,
    header: string | undefined,
  ): Picture {
    const { pageSize } = this.geometry;
    return Picture.record(pageSize, (canvas) => {
      // Has to come first, since everything after it is drawn over it.
      paintReaderBackground(canvas, pageSize, spec.themeColor, spec.backgroundStyle, spec.backgroundImage);
      for (const fragment of page.fragments) paintFragmentText(canvas, fragment, spec);
      for (const fragment of page.fragments) {
        // Both calls return at once for a block of another kind, so no fragment needs sorting out
        // here.
        paintFragmentImage(canvas, fragment, spec, this._smallText);
        paintFragmentRule(canvas, fragment, spec);
      }
      for (const fragment of marks ? page.fragments : []) {
        // Ranges are kept by block, not by page. A block split over two pages gets the same ranges
        // on both, and each fragment cuts them to its own lines.
        const ranges = marks!.get(fragment.block.index);
        if (ranges) paintFragmentMarks(canvas, fragment, ranges, spec);
      }
      if (header) this._paintLine(canvas, spec, header, 'left', (height) => this._headerY(height));
      if (footer) this._paintLine(canvas, spec, footer, 'right', (height) => this._footerY(height));
    });
  }

  /**
   * Draws a single line between the side insets. The position comes as a function because it
   * depends on the line's height, which is known only after layout.
   */
  private _paintLine(
    canvas: Canvas,
    spec: PaintSpec,
    text: string,
    align: 'left' | 'right',
    place: (height: number) => number,
  ): void {
    const { pageSize, insetLeft, insetRight } = this.geometry;
    const style = { size: 10, color: withAlpha(spec.textColor, 0.55), align, maxLines: 1 };
    // Insets wider than the page would otherwise give a negative width.
    const width = Math.max(pageSize.width - insetLeft - insetRight, 0);
    const line: Paragraph | undefined = this._smallText.layOut(text, style, width);
    // There may be no line yet, as when its letters are still to come; the page is then recorded
    // without it.
    if (!line) return;
    // The line is placed at the left inset for both alignments; "right" takes effect within its
    // width.
    canvas.drawParagraph(line, insetLeft, place(line.height));
    line.dispose();
  }

  /** Between status bar and text, else within the status bar's height, else at the very top. */
  private _headerY(height: number): number {
    const { safeTop, insetTop } = this.geometry;
    const band = insetTop - safeTop;
    // At least a pixel must stay free on either side. With safeTop 20, insetTop 50 and a height of
    // 14 the band is 30, so y is 20 + 8 = 28. With 40 and 50 it is only 10, and y becomes (40 -
    // 14) / 2 = 13.
    if (band > height + 2) return safeTop + (band - height) / 2;
    return safeTop > height + 2 ? (safeTop - height) / 2 : 2;
  }

  /**
   * The header's choice upside down: between text and covered strip, else within the strip, else 2
   * px above the page's lower edge. On a page 300 high with safeBottom 0, insetBottom 30 and a
   * height of 14, y is 270 + 8 = 278.
   */
  private _footerY(height: number): number {
    const { pageSize, safeBottom, insetBottom } = this.geometry;
    const band = insetBottom - safeBottom;
    if (band > height + 2) return pageSize.height - insetBottom + (band - height) / 2;
    if (safeBottom > height + 2) return pageSize.height - safeBottom + (safeBottom - height) / 2;
    // On a page lower than the line the result would be negative, so it stops at the top edge.
    return clamp(pageSize.height - height - 2, 0, pageSize.height);
  }
}
