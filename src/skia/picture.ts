import type { SkPicture } from 'canvaskit-wasm';
import type { Size } from '../common/geometry.ts';
import { Canvas } from './canvas.ts';
import { RasterImage } from './raster_image.ts';
import { noteSkiaMemory, skia } from './skia.ts';

/**
 * Drawing recorded once and drawn at any scale. Keeps what it needs of the paragraphs and images drawn on it,
 * so those may be disposed first. Belongs to whoever recorded it, who disposes it.
 */
export class Picture {
  readonly size: Size;
  /** For the drawing code of this folder. */
  readonly handle: SkPicture;
  private _disposed = false;

  private constructor(handle: SkPicture, size: Size) {
    this.handle = handle;
    this.size = size;
  }

  static record(size: Size, draw: (canvas: Canvas) => void): Picture {
    const ck = skia();
    const recorder = new ck.PictureRecorder();
    try {
      draw(new Canvas(recorder.beginRecording(ck.XYWHRect(0, 0, size.width, size.height))));
      // All that a page needs is there now, which is the most of what a book takes.
      noteSkiaMemory();
      return new Picture(recorder.finishRecordingAsPicture(), size);
    } finally {
      recorder.delete();
    }
  }

  dispose(): void {
    if (this._disposed) return;
    this._disposed = true;
    this.handle.delete();
  }
}

/** Draws into memory of the processor; the result can be drawn on any surface. Sizes are in device pixels. */
export function rasterise(width: number, height: number, draw: (canvas: Canvas) => void): RasterImage {
  const surface = skia().MakeSurface(width, height);
  if (!surface) throw new Error(`There is no memory for an image of ${width} × ${height}.`);
  try {
    draw(new Canvas(surface.getCanvas()));
    return new RasterImage(surface.makeImageSnapshot());
  } finally {
    // Deleting a surface would leave its pixels behind.
    surface.dispose();
  }
}
