import { logFailure } from '../../../common/debug_log.ts';
import type { Size } from '../../../common/geometry.ts';
import { afterNextFrame } from '../../../platform/frame_clock.ts';
import { untouchedFor } from '../../../platform/untouched.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import { startNextSkiaInBrowser } from '../../../skia/load_in_browser.ts';
import type { RasterImage } from '../../../skia/raster_image.ts';
import { ScreenSurface } from '../../../skia/screen_surface.ts';
import { isSkiaLoaded, skiaMemoryKept } from '../../../skia/skia.ts';
import { prefersReducedMotion } from '../../../ui/reduced_motion.ts';
import type { FrameClock } from '../turn/frame_animation.ts';
import type { PageScreen, ScreenView } from './page_screen.ts';

interface Place {
  readonly host: HTMLElement;
  readonly view: ScreenView;
  pixels: Size;
  size: Size;
}

/** What the library may keep for itself while no book is open. A novel leaves some 15 MB, one in Chinese 50. */
const maxMemoryKept = 64 * 2 ** 20;
/** Starting another library holds the page up: by then the shelf has come in, and a quick tap has found its book. */
const renewalDelay = 2000;

/** The app's one canvas for pages. It lies in the view that was shown last, and goes back when that one leaves. */
class PageCanvas implements PageScreen, FrameClock {
  readonly clock = this;
  private _surface = this._makeSurface();
  private _places: readonly Place[] = [];
  private _isDirty = false;
  private _paintsExpected = 0;
  /** Ends when a book shows. */
  private _rest = new AbortController();

  get isGpu(): boolean {
    return this._surface.isGpu;
  }

  get skipsMotion(): boolean {
    return prefersReducedMotion();
  }

  /** Gives the canvas to a view, which fills the host. Returns the function that takes it away. */
  show(host: HTMLElement, view: ScreenView): () => void {
    const place: Place = { host, view, size: { width: 0, height: 0 }, pixels: { width: 0, height: 0 } };
    const observer = new ResizeObserver(([entry]) => this._measure(place, entry!));
    observeDevicePixels(observer, host);
    this._places = [...this._places, place];
    this._rest.abort();
    host.append(this._surface.element);
    return () => {
      observer.disconnect();
      this._places = this._places.filter((other) => other !== place);
      const last = this._places.at(-1);
      if (last) {
        last.host.append(this._surface.element);
        this.repaint();
      } else {
        this._surface.element.remove();
        // A screenful of pixels would wait for the next book.
        this._surface.resize(1, 1);
        this._rest = new AbortController();
        this._renewLibrary(this._rest.signal).catch(logFailure('The text library was not started anew'));
      }
    };
  }

  rasterise(width: number, height: number, draw: (canvas: Canvas) => void): RasterImage {
    return this._surface.rasterise(width, height, draw);
  }

  practise(draw: (canvas: Canvas) => void): void {
    this._draw(draw);
    // The browser only shows what is there in the end.
    this._paint();
  }

  request(callback: (time: number) => void): number {
    const handle = requestAnimationFrame(callback);
    this._expectPaint();
    return handle;
  }

  cancel(handle: number): void {
    cancelAnimationFrame(handle);
  }

  repaint(): void {
    this._isDirty = true;
    if (this._paintsExpected === 0) this._expectPaint();
  }

  afterFrame(callback: () => void): () => void {
    return afterNextFrame(callback);
  }

  /** Callbacks of a frame run in their order, and what they have started in between: a turn lands before the paint. */
  private _expectPaint(): void {
    this._paintsExpected++;
    requestAnimationFrame(() => {
      this._paintsExpected--;
      if (this._isDirty) this._paint();
    });
  }

  /** After a heavy book: its memory would stay with the page, and phones end pages that hold much. */
  private async _renewLibrary(signal: AbortSignal): Promise<void> {
    await untouchedFor(renewalDelay);
    if (signal.aborted || skiaMemoryKept() < maxMemoryKept) return;
    const takeOver = await startNextSkiaInBrowser(signal);
    if (signal.aborted) return;
    this._surface.dispose();
    takeOver();
    // On a new element: the old library has left functions on its own, which would keep its memory.
    this._surface = this._makeSurface();
    // Browsers take long to open an element for drawing; the next book doesn't wait for that.
    this._surface.resize(1, 1);
    this._surface.draw((canvas) => canvas.clear());
  }

  private _makeSurface(): ScreenSurface {
    const surface = new ScreenSurface(document.createElement('canvas'));
    surface.element.style.cssText = 'display: block; width: 100%; height: 100%';
    surface.onRestored = () => {
      for (const { view } of this._places) view.imagesLost();
      this.repaint();
    };
    return surface;
  }

  private _measure(place: Place, entry: ResizeObserverEntry): void {
    const { width, height } = entry.contentRect;
    const { inlineSize, blockSize } = entry.devicePixelContentBoxSize?.[0] ?? { inlineSize: 0, blockSize: 0 };
    const ratio = devicePixelRatio;
    place.size = { width, height };
    place.pixels = { width: pixelsOf(width * ratio, inlineSize), height: pixelsOf(height * ratio, blockSize) };
    if (width === 0 || height === 0) return;
    place.view.attachViewport(place.size, ratio);
    // At once: the browser would show the old pixels stretched.
    this._paint();
  }

  private _paint(): void {
    this._isDirty = false;
    this._draw((canvas, view) => view.paint(canvas));
  }

  private _draw(draw: (canvas: Canvas, view: ScreenView) => void): void {
    const place = this._places.at(-1);
    // The library may still be on its way; the book comes after it, and paints again.
    if (!isSkiaLoaded() || !place || place.pixels.width === 0 || place.pixels.height === 0) return;
    const { size, pixels, view } = place;
    this._surface.resize(pixels.width, pixels.height);
    this._surface.draw((canvas) => {
      canvas.save();
      canvas.scale(pixels.width / size.width, pixels.height / size.height);
      try {
        draw(canvas, view);
      } finally {
        canvas.restore();
      }
    });
  }
}

function observeDevicePixels(observer: ResizeObserver, element: HTMLElement): void {
  try {
    observer.observe(element, { box: 'device-pixel-content-box' });
  } catch {
    observer.observe(element);
  }
}

/** The browser knows best how it rounds, but some don't tell, and some tell nonsense for another ratio than the screen's. */
function pixelsOf(length: number, told: number): number {
  return Math.abs(told - length) < 1 ? told : Math.round(length);
}

let canvas: PageCanvas | undefined;

export function pageCanvas(): PageCanvas {
  return (canvas ??= new PageCanvas());
}
