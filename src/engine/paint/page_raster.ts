import type { Size } from '../../common/geometry.ts';
import type { Canvas } from '../../skia/canvas.ts';
import { type Picture, rasterise } from '../../skia/picture.ts';
import type { RasterImage } from '../../skia/raster_image.ts';

const keptImages = 3;
const mostPixels = 4e6;

interface Entry {
  readonly image: RasterImage;
  readonly size: Size;
  readonly source: Picture;
}

type Rasterise = (width: number, height: number, draw: (canvas: Canvas) => void) => RasterImage;

/** The pixels of the few pages that may bend next. Whoever draws an image leaves it to the raster. */
export class PageRaster {
  private readonly _rasterise: Rasterise;
  /** The least recently used first. */
  private readonly _cache = new Map<string, Entry>();

  /** Images made by a screen's surface are the fastest there, but must be cleared when it loses its memory. */
  constructor(rasteriser: Rasterise = rasterise) {
    this._rasterise = rasteriser;
  }

  /** The image stays valid until its key gets a new picture or size, or three others were asked for after it. */
  imageFor(key: string, picture: Picture, size: Size, dpr: number): RasterImage {
    // With fewer pixels than the screen has, the text would go soft the moment its page starts to bend.
    const ratio = Math.min(dpr, Math.sqrt(mostPixels / Math.max(size.width * size.height, 1)));
    const width = Math.max(Math.round(size.width * ratio), 1);
    const height = Math.max(Math.round(size.height * ratio), 1);

    const known = this._cache.get(key);
    this._cache.delete(key);
    if (known && isFor(known, picture, size, width, height)) {
      this._cache.set(key, known);
      return known.image;
    }
    known?.image.dispose();

    const image = this._rasterise(width, height, (canvas) => {
      canvas.scale(width / size.width, height / size.height);
      canvas.drawPicture(picture);
    });
    this._cache.set(key, { image, size, source: picture });
    for (const [oldest, entry] of this._cache) {
      if (this._cache.size <= keptImages) break;
      this._cache.delete(oldest);
      entry.image.dispose();
    }
    return image;
  }

  clear(): void {
    for (const { image } of this._cache.values()) image.dispose();
    this._cache.clear();
  }
}

function isFor({ image, source, size }: Entry, picture: Picture, wanted: Size, width: number, height: number): boolean {
  return (
    source === picture &&
    size.width === wanted.width &&
    size.height === wanted.height &&
    image.width === width &&
    image.height === height
  );
}
