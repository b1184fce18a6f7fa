import type { Image } from 'canvaskit-wasm';
import type { Size } from '../common/geometry.ts';
import { skia } from './skia.ts';

/** Pixels that can be drawn. Belongs to whoever made it, who disposes it. */
export class RasterImage {
  readonly width: number;
  readonly height: number;
  /** For the drawing code of this folder. */
  readonly handle: Image;
  private _disposed = false;

  constructor(handle: Image) {
    this.handle = handle;
    this.width = handle.width();
    this.height = handle.height();
  }

  dispose(): void {
    if (this._disposed) return;
    this._disposed = true;
    this.handle.delete();
  }

  /** The image as a PNG file. */
  encodePng(): Uint8Array {
    const bytes = this.handle.encodeToBytes();
    if (!bytes) throw new Error('The image could not be encoded.');
    return bytes;
  }

  /** Four bytes a pixel, red, green, blue, alpha, not premultiplied. */
  readPixels(): Uint8Array {
    const ck = skia();
    const info = {
      width: this.width,
      height: this.height,
      colorType: ck.ColorType.RGBA_8888,
      alphaType: ck.AlphaType.Unpremul,
      colorSpace: ck.ColorSpace.SRGB,
    };
    const pixels = this.handle.readPixels(0, 0, info);
    if (!(pixels instanceof Uint8Array)) throw new Error('The pixels could not be read.');
    return pixels;
  }
}

/**
 * Decodes an image file at exactly the given size; the first frame of a moving one.
 * Rejects when the file is no image that can be read.
 */
export async function decodeImage(bytes: Uint8Array<ArrayBuffer>, size: Size): Promise<RasterImage> {
  // The browser scales while it decodes, off this thread; the library would first hold the whole image.
  if (typeof createImageBitmap === 'function') {
    const bitmap = await createImageBitmap(new Blob([bytes]), {
      resizeWidth: size.width,
      resizeHeight: size.height,
      resizeQuality: 'high',
    });
    try {
      return new RasterImage(skia().MakeImageFromCanvasImageSource(bitmap));
    } finally {
      bitmap.close();
    }
  }
  return decodeScaled(bytes, size);
}

function decodeScaled(bytes: Uint8Array, size: Size): RasterImage {
  const ck = skia();
  const full = ck.MakeImageFromEncoded(bytes);
  if (!full) throw new Error('The image could not be decoded.');
  if (full.width() === size.width && full.height() === size.height) return new RasterImage(full);
  const surface = ck.MakeSurface(size.width, size.height);
  try {
    if (!surface) throw new Error('There is no memory for the image.');
    const from = ck.XYWHRect(0, 0, full.width(), full.height());
    const to = ck.XYWHRect(0, 0, size.width, size.height);
    surface.getCanvas().drawImageRectOptions(full, from, to, ck.FilterMode.Linear, ck.MipmapMode.Linear);
    return new RasterImage(surface.makeImageSnapshot());
  } finally {
    // Deleting a surface would leave its pixels behind.
    surface?.dispose();
    full.delete();
  }
}
