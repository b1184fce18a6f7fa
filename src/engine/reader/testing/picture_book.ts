import type { Size } from '../../../common/geometry.ts';
import { rasterise } from '../../../skia/picture.ts';
import { epubOf, packageOf } from '../../book/testing/test_epub.ts';

export const pictureColor = 0xff3366cc;

/** A book with the pictures "0.png", "1.png" and so on, all of one colour. */
export function pictureBook(chapters: readonly string[], pictures: readonly Size[]): Uint8Array<ArrayBuffer> {
  const names = chapters.map((_, i) => `${i}.xhtml`);
  const files = Object.fromEntries(pictures.map((size, i) => [`${i}.png`, pngOf(size)]));
  const items = Object.keys(files).map((name) => `<item id="p${name}" href="${name}" media-type="image/png"/>`);
  return epubOf({
    'book.opf': packageOf(names, { items: items.join('') }),
    ...Object.fromEntries(
      chapters.map((body, i) => [names[i]!, `<html xmlns="http://www.w3.org/1999/xhtml"><body>${body}</body></html>`]),
    ),
    ...files,
  });
}

function pngOf({ width, height }: Size): Uint8Array {
  const image = rasterise(width, height, (canvas) => canvas.fill(pictureColor));
  const png = image.encodePng();
  image.dispose();
  return png;
}
