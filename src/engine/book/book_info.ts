/** One entry of the reading order. Duplicates and broken ones count too. */
export interface SpineItem {
  readonly index: number;
  readonly idref: string;
  /** Archive path of the section's document. */
  readonly href: string;
  readonly linear: boolean;
  /** Uncompressed size of the document: its weight in fractions of the book. 0 for a part of an earlier one. */
  readonly size: number;
}

export interface TocEntry {
  /** Position in the flattened contents, from 0. */
  readonly id: number;
  readonly label: string;
  /** Archive path, with "#" and a fragment when it points inside a document. */
  readonly href: string;
  readonly depth: number;
}

/** What a book says of itself. */
export interface BookInfo {
  readonly title: string;
  readonly creator: string;
  /** The first language the package names; empty when it names none. */
  readonly language: string;
  readonly rtl: boolean;
  readonly prePaginated: boolean;
  readonly spine: readonly SpineItem[];
  readonly toc: readonly TocEntry[];
}
