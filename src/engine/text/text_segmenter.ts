export interface Segment {
  readonly start: number;
  readonly end: number;
  /** Says something of words only. */
  readonly isWordLike: boolean;
}

/** Finds sentences and words. The segments of a text cover it in order; an empty text has none. */
export interface TextSegmenter {
  sentences(text: string, language: string): Promise<readonly Segment[]>;
  words(text: string, language: string): Promise<readonly Segment[]>;
}
