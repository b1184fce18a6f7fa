/** A piece of one paragraph that was seen or looked up; the same in every layout. */
export interface ReadingTextRange {
  /** CFI of the paragraph's first text. */
  readonly block: string;
  /** Offsets in the paragraph's text; the end is not part of it. */
  readonly start: number;
  readonly end: number;
}
