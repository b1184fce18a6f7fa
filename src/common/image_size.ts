import type { Size } from './geometry.ts';

export const maxSourceSide = 16384;
export const maxSourcePixels = 2 ** 25;

/** Asked before any picture from outside is decoded: a file of few bytes can fill the memory. */
export function isDecodable({ width, height }: Size): boolean {
  return (
    width >= 1 && height >= 1 && width <= maxSourceSide && height <= maxSourceSide && width * height <= maxSourcePixels
  );
}

/** Width and height as an image file states them, without decoding it. Undefined for files of no known kind. */
export function readImageSize(bytes: Uint8Array): Size | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  return withinFile(() => {
    if (startsWith(bytes, 0, '\x89PNG')) return { width: view.getUint32(16), height: view.getUint32(20) };
    if (startsWith(bytes, 0, '\xff\xd8')) return jpegSize(bytes, view);
    if (startsWith(bytes, 0, 'GIF8')) return { width: view.getUint16(6, true), height: view.getUint16(8, true) };
    if (startsWith(bytes, 0, 'RIFF') && startsWith(bytes, 8, 'WEBP')) return webpSize(bytes, view);
    if (!startsWith(bytes, 0, 'BM')) return undefined;
    // A bitmap whose rows run downwards states a negative height.
    return { width: view.getInt32(18, true), height: Math.abs(view.getInt32(22, true)) };
  });
}

/** Undefined when the file ends before what was to be read. */
function withinFile<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

export function startsWith(bytes: Uint8Array, at: number, text: string): boolean {
  for (let i = 0; i < text.length; i++) if (bytes[at + i] !== text.charCodeAt(i)) return false;
  return true;
}

function webpSize(bytes: Uint8Array, view: DataView): Size | undefined {
  if (startsWith(bytes, 12, 'VP8X')) {
    return { width: (view.getUint32(23, true) >>> 8) + 1, height: (view.getUint32(26, true) >>> 8) + 1 };
  }
  if (startsWith(bytes, 12, 'VP8L')) {
    const packed = view.getUint32(21, true);
    return { width: (packed & 0x3fff) + 1, height: ((packed >>> 14) & 0x3fff) + 1 };
  }
  if (!startsWith(bytes, 12, 'VP8 ')) return undefined;
  return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff };
}

function jpegSize(bytes: Uint8Array, view: DataView): Size | undefined {
  let sideways = false;
  for (let at = 2; ;) {
    const marker = view.getUint16(at);
    if (marker === 0xffff) {
      at++; // filling
      continue;
    }
    const isFrame = marker >= 0xffc0 && marker <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(marker);
    if (isFrame) {
      const size = { width: view.getUint16(at + 7), height: view.getUint16(at + 5) };
      return sideways ? { width: size.height, height: size.width } : size;
    }
    if (marker < 0xff01 || marker === 0xffda) return undefined;
    if (marker === 0xffe1 && startsWith(bytes, at + 4, 'Exif\0\0')) {
      sideways = withinFile(() => liesSideways(view, at + 10)) ?? false;
    }
    const standsAlone = marker === 0xff01 || (marker >= 0xffd0 && marker <= 0xffd8);
    at += standsAlone ? 2 : 2 + view.getUint16(at + 2);
  }
}

/** Whether a camera was held upright, so that the picture is turned a quarter when it is decoded. */
function liesSideways(view: DataView, tiff: number): boolean {
  const little = view.getUint16(tiff) === 0x4949;
  const directory = tiff + view.getUint32(tiff + 4, little);
  const entries = view.getUint16(directory, little);
  for (let i = 0; i < entries; i++) {
    const entry = directory + 2 + 12 * i;
    if (view.getUint16(entry, little) === 0x0112) return view.getUint16(entry + 8, little) >= 5;
  }
  return false;
}
