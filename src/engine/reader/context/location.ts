/** Where the reader is. */
export interface Location {
  /** Empty only when the section has nothing that a position could name. */
  readonly cfi: string;
  /** Of the whole book, 0 to 1. */
  readonly fraction: number;
  /** Spine index. */
  readonly sectionIndex: number;
  /** The entry of the contents that the section falls under. */
  readonly tocId: number | undefined;
  readonly chapterTitle: string | undefined;
  /** From 1, within the section; undefined while the text scrolls, like `pageCount`. */
  readonly page: number | undefined;
  /** Of the section, as far as it was laid out when the place was told. */
  readonly pageCount: number | undefined;
  /** From 1, in the book's location table, once there is one. */
  readonly location: number | undefined;
  readonly locationTotal: number | undefined;
  /** Of the layout in which the place shows. */
  readonly layoutSignature: string;
}

/** True when nothing has moved on the screen: a place is told again when more of its numbers are known. */
export function isSamePlace(before: Location | undefined, now: Location): boolean {
  return (
    before?.cfi === now.cfi &&
    before.sectionIndex === now.sectionIndex &&
    before.layoutSignature === now.layoutSignature
  );
}
