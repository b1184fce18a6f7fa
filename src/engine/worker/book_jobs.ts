/** Results of the jobs that read the whole book. */

export interface BookLocation {
  readonly section: number;
  /** Leaf block. */
  readonly block: number;
  /** Offset in the leaf's text. */
  readonly offset: number;
}

/** Marks at equal distances through the text of the linear sections. */
export interface BookLocations {
  readonly total: number;
  readonly locations: readonly BookLocation[];
}

export interface SentenceNavItem {
  readonly index: number;
  readonly cfi: string;
  readonly text: string;
}

export interface SentenceNav {
  /** -1 when the position was not located or its index isn't known yet. */
  readonly index: number;
  /** -1 while the index is incomplete. */
  readonly total: number;
  /** The sentences after it, at most five. */
  readonly items: readonly SentenceNavItem[];
}

export const emptySentenceNav: SentenceNav = { index: -1, total: -1, items: [] };

export interface SearchExcerpt {
  readonly before: string;
  readonly match: string;
  readonly after: string;
}

export interface SearchResult {
  /** Title of the chapter that holds the hit; may be empty. */
  readonly label: string;
  /** Range of the match; empty when none could be made. */
  readonly cfi: string;
  readonly excerpt: SearchExcerpt;
}

export type SearchEvent =
  | { readonly kind: 'batch'; readonly id: number; readonly results: readonly SearchResult[] }
  | { readonly kind: 'progress'; readonly id: number; readonly done: number; readonly total: number }
  | { readonly kind: 'done'; readonly id: number; readonly truncated: boolean };
