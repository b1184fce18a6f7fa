import type { GrDirectContext, Surface } from 'canvaskit-wasm';
import { Canvas } from './canvas.ts';
import { rasterise } from './picture.ts';
import { RasterImage } from './raster_image.ts';
import { skia } from './skia.ts';

/**
 * The canvas element that pages are drawn on. The app has one: images made by the graphics processor can't be drawn
 * on another, and browsers drop the oldest when there are many.
 */
export class ScreenSurface {
  readonly element: HTMLCanvasElement;
  /** Told when the browser took the graphics memory away and gave it back: everything must be drawn again. */
  onRestored: (() => void) | undefined;
  private _context: GrDirectContext | undefined;
  private _surface: Surface | undefined;
  private _lost = false;

  constructor(element: HTMLCanvasElement) {
    this.element = element;
    element.addEventListener('webglcontextlost', this._onLost);
    element.addEventListener('webglcontextrestored', this._onRestored);
  }

  /** Whether the graphics processor draws. Without it a page of pixels takes too long for a bent page each frame. */
  get isGpu(): boolean {
    return this._open()?.reportBackendTypeIsGPU() ?? false;
  }

  /** In device pixels. Clears the canvas when it changes. */
  resize(width: number, height: number): void {
    if (this.element.width === width && this.element.height === height) return;
    this._close();
    this.element.width = width;
    this.element.height = height;
  }

  /** Draws one frame, in device pixels. Nothing happens while the graphics memory is gone. */
  draw(paint: (canvas: Canvas) => void): void {
    const surface = this._open();
    if (!surface) return;
    paint(new Canvas(surface.getCanvas()));
    surface.flush();
  }

  /**
   * Draws into an image of the given pixels where this surface draws fastest.
   * It can be drawn on this surface only, and is empty after the graphics memory was lost.
   */
  rasterise(width: number, height: number, paint: (canvas: Canvas) => void): RasterImage {
    const surface = this._open();
    if (!surface?.reportBackendTypeIsGPU()) return rasterise(width, height, paint);
    const target = surface.makeSurface({ ...surface.imageInfo(), width, height });
    try {
      paint(new Canvas(target.getCanvas()));
      target.flush();
      return new RasterImage(target.makeImageSnapshot());
    } finally {
      target.dispose();
    }
  }

  dispose(): void {
    this.element.removeEventListener('webglcontextlost', this._onLost);
    this.element.removeEventListener('webglcontextrestored', this._onRestored);
    this._close();
    this._context?.delete();
    this._context = undefined;
  }

  private _open(): Surface | undefined {
    if (this._lost) return undefined;
    return (this._surface ??= this._openGpu() ?? skia().MakeSWCanvasSurface(this.element) ?? undefined);
  }

  private _openGpu(): Surface | undefined {
    const ck = skia();
    if (!this._context) {
      const handle = ck.GetWebGLContext(this.element);
      this._context = (handle && ck.MakeWebGLContext(handle)) || undefined;
    }
    if (!this._context) return undefined;
    const { width, height } = this.element;
    return ck.MakeOnScreenGLSurface(this._context, width, height, ck.ColorSpace.SRGB) ?? undefined;
  }

  private _close(): void {
    this._surface?.dispose();
    this._surface = undefined;
  }

  private readonly _onLost = (event: Event): void => {
    // Without this the browser never gives it back.
    event.preventDefault();
    this._lost = true;
  };

  private readonly _onRestored = (): void => {
    this._lost = false;
    this._close();
    this._context?.delete();
    this._context = undefined;
    this.onRestored?.();
  };
}
