import type { Size } from '../../../common/geometry.ts';
import type { ReaderEngine } from '../reader_engine.ts';

export interface TurnPlace {
  /** False once the reader went elsewhere by other means than a turn, or the pages look different. */
  sameWindow(): boolean;
  /** False, too, once another page shows. */
  samePage(): boolean;
}

/** Remembers what shows now, for turns that have to wait. */
export function turnPlaceOf(engine: ReaderEngine, viewport: () => Size, isOnEndPage: () => boolean): TurnPlace {
  const sameWindow = unchanged(() => {
    const { book, paintSpec, navigationGeneration, layoutSignature, pageMode } = engine;
    const { width, height } = viewport();
    return [book, paintSpec, navigationGeneration, layoutSignature, pageMode, width, height];
  });
  const samePage = unchanged(() => {
    const { sectionIndex, pageIndex, lastLocation } = engine;
    return [sectionIndex, pageIndex, lastLocation?.cfi, isOnEndPage()];
  });
  return { sameWindow, samePage: () => sameWindow() && samePage() };
}

/** A check that holds while `read` gives the same values as now. */
export function unchanged(read: () => readonly unknown[]): () => boolean {
  const before = read();
  return () => read().every((value, i) => Object.is(value, before[i]));
}
