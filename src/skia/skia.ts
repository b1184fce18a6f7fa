import CanvasKitInit, { type CanvasKit, type Paint } from 'canvaskit-wasm';
import { Emitter } from '../common/async/emitter.ts';
import type { Color } from '../common/color.ts';

let instance: CanvasKit | undefined;
let starting: Promise<void> | undefined;
let memoryAtStart = 0;
let memoryKept = 0;
let tellLoaded: () => void;

/** For what may be asked for before the library has come. */
export const skiaLoaded = new Promise<void>((resolve) => (tellLoaded = resolve));

/** What was made with the library before can't be used any more. */
export const skiaReplaced = new Emitter<void>();

/**
 * Starts the text and drawing library; everything else in this folder needs it first.
 * Later calls wait for the same start; one that failed can be tried again.
 * In Node the library finds its binary itself.
 */
export function loadSkia(wasmUrl?: string): Promise<void> {
  starting ??= startSkia(wasmUrl).then(
    (loaded) => {
      putToUse(loaded);
      tellLoaded();
    },
    (error: unknown) => {
      starting = undefined;
      throw error;
    },
  );
  return starting;
}

/** Puts another library in the place of the present one, which gives none of its memory back by itself. */
export function replaceSkia(next: CanvasKit): void {
  putToUse(next);
  skiaReplaced.emit();
}

function putToUse(library: CanvasKit): void {
  instance = library;
  memoryAtStart = skiaMemory();
  memoryKept = 0;
}

/** One more library each time. Only `loadSkia` and `replaceSkia` put one to use. */
export function startSkia(wasmUrl: string | undefined): Promise<CanvasKit> {
  return CanvasKitInit(wasmUrl === undefined ? undefined : { locateFile: () => wasmUrl });
}

export function isSkiaLoaded(): boolean {
  return instance !== undefined;
}

/** The library itself. Nothing in its memory is collected: whoever makes an object deletes it. */
export function skia(): CanvasKit {
  if (!instance) throw new Error('The text library is not loaded yet.');
  return instance;
}

/** Notes how much of its memory the library has in use: it keeps that for itself, whatever is disposed later. */
export function noteSkiaMemory(): void {
  // Too large for any gap but the one behind all that is in use.
  const piece = skia().Malloc(Uint8Array, 16 * 2 ** 20);
  memoryKept = Math.max(memoryKept, piece.byteOffset);
  skia().Free(piece);
}

/** Bytes, as far as they were noted. */
export function skiaMemoryKept(): number {
  // A long paragraph takes the most while it is set. The library only grows when all that it began with is in use.
  return skiaMemory() > memoryAtStart ? Math.max(memoryAtStart, memoryKept) : memoryKept;
}

/** Bytes of the library's memory, which grows when it must and never shrinks. */
export function skiaMemory(): number {
  return (skia() as unknown as { readonly HEAPU8: Uint8Array }).HEAPU8.length;
}

export function skiaColor(color: Color): Float32Array {
  return Float32Array.of(
    ((color >>> 16) & 255) / 255,
    ((color >>> 8) & 255) / 255,
    (color & 255) / 255,
    (color >>> 24) / 255,
  );
}

/** Gives `draw` a fresh anti-aliased paint and deletes it afterwards. */
export function withPaint<T>(color: Color, draw: (paint: Paint) => T): T {
  const paint = new (skia().Paint)();
  try {
    paint.setAntiAlias(true);
    paint.setColor(skiaColor(color));
    return draw(paint);
  } finally {
    paint.delete();
  }
}
