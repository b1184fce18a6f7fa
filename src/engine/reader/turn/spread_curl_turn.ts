import type { Color } from '../../../common/color.ts';
import { type Offset, type Size, rect } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import type { RasterImage } from '../../../skia/raster_image.ts';
import type { CurlGeometry } from './curl_geometry.ts';
import { curlSurface, faceColors, greyColor, paintCurlShadow } from './curl_surface.ts';
import { type FlatPage, paintFlatPage } from './flat_page.ts';

/** The two spreads of a turn, each as it is drawn flat and as pixels of the whole view to be bent. */
export interface SpreadTurnPages {
  readonly currentPicture: FlatPage;
  readonly targetPicture: FlatPage;
  readonly currentImage: RasterImage | undefined;
  readonly targetImage: RasterImage | undefined;
}

/** One frame of a leaf that turns over the spine of a spread, with a page on either face. */
export class SpreadCurlTurnPainter {
  constructor(
    /** In the leaf's coordinates. */
    readonly geometry: CurlGeometry,
    readonly pages: SpreadTurnPages,
    readonly spineX: number,
    /** The leaf lies right of the spine and turns to the left. */
    readonly towardsLeft: boolean,
    readonly paperColor: Color,
  ) {}

  paint(canvas: Canvas, size: Size): void {
    const { currentPicture, targetPicture, currentImage, targetImage } = this.pages;
    const done = this.geometry.travel >= 1;
    canvas.save();
    canvas.clipRect(rect(0, 0, size.width, size.height));
    paintFlatPage(canvas, done ? targetPicture : currentPicture, this.paperColor);
    if (!done && !this.geometry.degenerate && currentImage && targetImage) {
      canvas.save();
      const left = this.towardsLeft ? this.spineX : 0;
      const right = this.towardsLeft ? size.width : this.spineX;
      canvas.clipRect({ left, top: 0, right, bottom: size.height });
      paintFlatPage(canvas, targetPicture, this.paperColor);
      canvas.restore();
      this._paintLeaf(canvas, size, currentImage, targetImage);
    }
    canvas.restore();
  }

  private _paintLeaf(canvas: Canvas, size: Size, current: RasterImage, target: RasterImage): void {
    const side = this.towardsLeft ? 1 : -1;
    const inView = (point: Offset) => ({ x: this.spineX + side * point.x, y: point.y });
    // The back shows the next spread's page from across the spine.
    const onImage = (image: RasterImage, towards: number) => (point: Offset) => ({
      x: ((this.spineX + towards * point.x) / size.width) * image.width,
      y: (point.y / size.height) * image.height,
    });
    const leaf = curlSurface(this.geometry, inView, onImage(current, side), onImage(target, -side));
    canvas.drawMesh({ ...leaf.front, colors: faceColors(leaf.front, greyColor) }, current);
    if (leaf.back.positions.length > 0) {
      canvas.save();
      canvas.translate(this.spineX - 3 * side, 0);
      canvas.scale(side, 1);
      paintCurlShadow(canvas, this.geometry, 0.22 * Math.sin(Math.PI * this.geometry.travel));
      canvas.restore();
    }
    canvas.drawMesh({ ...leaf.back, colors: faceColors(leaf.back, greyColor) }, target);
  }
}
