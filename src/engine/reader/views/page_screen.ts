import type { Size } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import type { RasterImage } from '../../../skia/raster_image.ts';
import type { FrameClock } from '../turn/frame_animation.ts';

/** Where the views draw. */
export interface PageScreen {
  /** Paints in the same frame, once all that was asked for has been done. */
  readonly clock: FrameClock;
  /** Without a graphics processor a page can't bend in every frame. */
  readonly isGpu: boolean;
  rasterise(width: number, height: number, draw: (canvas: Canvas) => void): RasterImage;
  /** Draws what nobody gets to see, in CSS pixels. */
  practise(draw: (canvas: Canvas) => void): void;
  /** In this frame when it is still possible, else in the next. */
  repaint(): void;
  /** Returns the function that takes the request back. */
  afterFrame(callback: () => void): () => void;
}

/** What a view does for the screen that shows it. */
export interface ScreenView {
  attachViewport(size: Size, devicePixelRatio: number): void;
  /** In CSS pixels. */
  paint(canvas: Canvas): void;
  /** The images that the screen made are empty now. */
  imagesLost(): void;
}
