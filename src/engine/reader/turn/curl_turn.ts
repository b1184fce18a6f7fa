/*
 * Paints one frame of a single page bending over the page beneath it, from a curl geometry worked
 * out beforehand. The page beneath goes down first, then the lit front of the sheet, the shadow
 * and at last the back, because later drawing covers earlier. The back takes two passes: tinted
 * paper, then the same page's print at low opacity.
 */
import { clamp } from '../../../common/clamp.ts';
import type { Color } from '../../../common/color.ts';
import { rect } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import type { RasterImage } from '../../../skia/raster_image.ts';
import type { CurlGeometry } from './curl_geometry.ts';
import { curlSurface, faceColors, greyColor, paintCurlShadow } from './curl_surface.ts';
import { type FlatPage, paintFlatPage } from './flat_page.ts';

/** How much of the print shows through on the back of the paper. */
const showThrough = Math.round(0.18 * 255);

/** One frame of a single page that bends off, or back onto, the page under it. */
export class CurlTurnPainter {
  constructor(
    readonly geometry: CurlGeometry,
    /** The page that bends. */
    readonly pageImage: RasterImage | undefined,
    readonly underPicture: FlatPage,
    readonly paperColor: Color,
  ) {}

  paint(canvas: Canvas): void {
    const { width, height } = this.geometry.size;
    canvas.save();
    canvas.clipRect(rect(0, 0, width, height));
    paintFlatPage(canvas, this.underPicture, this.paperColor);
    // At a travel of 1 the sheet is gone and only the page beneath remains.
    if (this.pageImage && this.geometry.travel < 1) this._paintSheet(canvas, this.pageImage);
    canvas.restore();
  }

  private _paintSheet(canvas: Canvas, image: RasterImage): void {
    const { geometry: curl } = this;
    const { width, height } = curl.size;
    if (curl.degenerate) {
      canvas.drawImage(image, rect(0, 0, width, height), 'low');
      return;
    }
    const onImage = ({ x, y }: { x: number; y: number }) => ({
      x: (x / width) * image.width,
      y: (y / height) * image.height,
    });
    const { front, back } = curlSurface(curl, (point) => point, onImage, onImage);
    canvas.drawMesh({ ...front, colors: faceColors(front, greyColor) }, image);
    // Until some strip has turned over there is neither a back nor a shadow to draw.
    if (back.positions.length === 0) return;

    canvas.save();
    canvas.translate(3 * curl.normal.x, 3 * curl.normal.y);
    // Full strength up to a travel of 11/12, then fading to nothing: at 0.95 it is 0.22 × 0.6 =
    // 0.132.
    paintCurlShadow(canvas, curl, 0.22 * clamp(12 * (1 - curl.travel), 0, 1));
    canvas.restore();
    // The back lies away from the light: there the paper's colour counts twice.
    const behind = multiply(this.paperColor, this.paperColor);
    const colors = faceColors(back, (grey) => multiply(behind, greyColor(grey)));
    canvas.drawMesh({ positions: back.positions, corners: back.corners, colors });
    canvas.drawMesh({ ...back, colors: faceColors(back, (grey) => greyColor(grey, showThrough)) }, image);
  }
}

function multiply(a: Color, b: Color): Color {
  // Adding 127 before the division rounds to the nearest whole number once the shift drops the
  // fraction: 224 × 224 gives 50303 / 255 = 197.3, so 197.
  const channel = (shift: number) => ((((a >>> shift) & 255) * ((b >>> shift) & 255) + 127) / 255) << shift;
  return (0xff000000 | channel(16) | channel(8) | channel(0)) >>> 0;
}
