import { type Color, withAlpha } from '../../common/color.ts';
import { type Size, rect } from '../../common/geometry.ts';
import { readImageSize } from '../../common/image_size.ts';
import type { Canvas } from '../../skia/canvas.ts';
import { decodeImage, type RasterImage } from '../../skia/raster_image.ts';
import { skiaLoaded, skiaReplaced } from '../../skia/skia.ts';
import { type ReaderBackground, type ReaderThemeColor, readerThemeColors } from '../settings/reader_options.ts';

const folder = 'assets/reader/backgrounds/';
/**
 * The keys are paths relative to this source file, so backgroundUrl has to put the same ../../../
 * before an asset path to find its entry.
 */
const urls = import.meta.glob<string>('../../../assets/reader/backgrounds/*.webp', {
  query: '?url',
  import: 'default',
  eager: true,
});

const softTints: Readonly<Record<ReaderThemeColor, Color>> = {
  white: 0xffe7f0fa,
  sepia: 0xffffe7dc,
  green: 0xffdaf9ed,
  night: 0xff282a2b,
};

/** Path of the picture that lies under the pages; a plain background has none. */
export function backgroundAssetFor(background: ReaderBackground, theme: ReaderThemeColor): string | undefined {
  return background === 'plain' ? undefined : `${folder}${theme}_${background}.webp`;
}

/** Where the browser finds a background's file. */
export function backgroundUrl(asset: string): string | undefined {
  return urls[`../../../${asset}`];
}

const loaded = new Map<string, Promise<RasterImage>>();
// Once Skia is replaced, the next request for a background decodes it anew.
skiaReplaced.listen(() => loaded.clear());

/** Decodes each background once and keeps it; one that failed is not tried again. Nobody disposes the images. */
export function loadReaderBackground(asset: string): Promise<RasterImage> {
  let image = loaded.get(asset);
  // The promise is stored before it settles, so calls that come during the download share it.
  if (!image) loaded.set(asset, (image = readBackground(asset)));
  return image;
}

async function readBackground(asset: string): Promise<RasterImage> {
  const response = await fetch(backgroundUrl(asset) ?? asset);
  const bytes = new Uint8Array(await response.arrayBuffer());
  const size = readImageSize(bytes);
  if (!response.ok || !size) throw new Error(`The background ${asset} could not be read.`);
  // The download doesn't wait for Skia, only the decoding does.
  await skiaLoaded;
  return decodeImage(bytes, size);
}

/** Paints what lies under the text: the picture, or until it has come a pattern that is near it. */
export function paintReaderBackground(
  canvas: Canvas,
  size: Size,
  theme: ReaderThemeColor,
  background: ReaderBackground,
  image?: RasterImage,
): void {
  const page = rect(0, 0, size.width, size.height);
  const { pageColor } = readerThemeColors[theme];
  canvas.drawRect(page, pageColor);
  if (image) canvas.drawImage(image, page);
  else if (background === 'paper') paintPaperDots(canvas, size, theme);
  else if (background === 'soft') {
    const tint = softTints[theme];
    // Runs from the top left corner to the bottom right; the first tint is translucent and mixes
    // with the page colour painted before.
    canvas.drawGradient(page, { x: 0, y: 0 }, { x: size.width, y: size.height }, [
      { at: 0, color: withAlpha(tint, 0.55) },
      { at: 0.55, color: pageColor },
      { at: 1, color: tint },
    ]);
  }
}

function paintPaperDots(canvas: Canvas, size: Size, theme: ReaderThemeColor): void {
  const centres: number[] = [];
  for (let y = 5; y < size.height; y += 11) {
    for (let x = 4; x < size.width; x += 13) {
      // Shifts each dot by 0 to 8 to break up the grid, yet the same way at every repaint. At x 4,
      // y 5 it is 223 % 9 = 7, which puts the dot at 11, 7.8.
      const stray = (17 * x + 31 * y) % 9;
      centres.push(x + stray, y + 0.4 * stray);
    }
  }
  canvas.drawDots(centres, 0.35, theme === 'night' ? withAlpha(0xb5bcc3, 0.035) : withAlpha(0x8b745c, 0.045));
}
