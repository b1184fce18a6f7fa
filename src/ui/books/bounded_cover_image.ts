import type { Size } from '../../common/geometry.ts';
import { isDecodable, readImageSize } from '../../common/image_size.ts';

export interface BoundedImage {
  readonly bitmap: ImageBitmap;
  /** Of the picture itself, before it was made smaller. */
  readonly width: number;
  readonly height: number;
}

/**
 * Decodes a picture no larger than a square of `bound` pixels, its shape kept. Rejects what can't be decoded, or is so
 * large that nothing may decode it.
 * By its address it comes also from a host that lets no script fetch it, and that host is not told who asks.
 */
export async function boundedCoverImage(source: Blob | string, bound: number): Promise<BoundedImage> {
  if (typeof source !== 'string') {
    const size = readImageSize(new Uint8Array(await source.arrayBuffer()));
    if (size) refuseHuge(size);
    // What an image element decodes stays in the browser's cache at its full size; a bitmap can be given back at once.
    const whole = size && (await createImageBitmap(source).catch(() => undefined));
    if (whole) return shrunk(whole, whole.width, whole.height, bound).finally(() => whole.close());
  }

  // Addresses and SVG need the element, which knows the size before it decodes.
  const address = typeof source === 'string' ? source : URL.createObjectURL(source);
  try {
    const image = new Image();
    image.referrerPolicy = 'no-referrer';
    await new Promise((resolve, reject) => {
      image.onload = resolve;
      image.onerror = () => reject(new Error('The picture did not load.'));
      image.src = address;
    });
    refuseHuge({ width: image.naturalWidth, height: image.naturalHeight });
    await image.decode();
    return await shrunk(image, image.naturalWidth, image.naturalHeight, bound);
  } finally {
    if (address !== source) URL.revokeObjectURL(address);
  }
}

function refuseHuge(size: Size): void {
  if (!isDecodable(size)) throw new Error(`The picture has ${size.width} × ${size.height} pixels.`);
}

async function shrunk(whole: ImageBitmapSource, width: number, height: number, bound: number): Promise<BoundedImage> {
  const scale = Math.min(1, bound / Math.max(width, height));
  const bitmap = await createImageBitmap(whole, {
    resizeWidth: Math.max(1, Math.round(width * scale)),
    resizeHeight: Math.max(1, Math.round(height * scale)),
    resizeQuality: 'medium',
  });
  return { bitmap, width, height };
}

const decodeBounds = [128, 256, 384, 512, 768, 1024];

/** The bound at which to decode a picture for a space of this size; 0 when nothing would be seen. */
export function coverDecodeBound(width: number, height: number, pixelRatio: number): number {
  if (width === 0 || height === 0) return 0;
  const sides = [width, height].filter((side) => side > 0 && Number.isFinite(side));
  const ratio = pixelRatio > 0 ? pixelRatio : 1;
  const needed = Math.max(...sides) * ratio;
  return (sides.length > 0 && decodeBounds.find((bound) => bound >= needed)) || 1024;
}
