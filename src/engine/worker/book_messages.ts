import type { BookInfo } from '../book/book_info.ts';
import type { EmbeddedFontFace } from '../book/section_model.ts';
import type { BlockBox } from '../box/boxes.ts';
import type { RElement } from '../dom/node_tree.ts';
import type { BookLocations, SearchEvent, SentenceNav } from './book_jobs.ts';

/** An EPUB. A blob, or a stored file by its full name, is read by the book's thread while the page draws. */
export type BookFile = Uint8Array<ArrayBuffer> | Blob | string;

/** A section model as it travels: classes don't survive the trip, the page builds them again. */
export interface SentSection {
  readonly index: number;
  readonly root: RElement;
  readonly boxes: readonly BlockBox[];
  readonly fontFaces: readonly EmbeddedFontFace[];
  readonly language: string;
}

/** Sections done and sections in all. */
export interface JobProgress {
  readonly done: number;
  readonly total: number;
}

/** What the page asks of a book's thread, with one answer each. */
export interface BookRequests {
  open: { payload: { readonly file: BookFile; readonly english: boolean }; value: BookInfo };
  section: { payload: number; value: SentSection };
  resource: {
    payload: { readonly path: string; readonly maxBytes: number | undefined };
    value: Uint8Array<ArrayBuffer> | undefined;
  };
  locations: { payload: undefined; value: BookLocations };
  tocPages: { payload: BookLocations; value: readonly (number | undefined)[] };
  sentNav: { payload: string; value: SentenceNav };
}

/** What it answers with any number of events and an end. */
export interface BookStreams {
  sentIndex: { payload: string; event: JobProgress };
  search: { payload: readonly [query: string, searchId: number]; event: SearchEvent };
}

/** What it gets no answer to. */
interface BookNotices {
  cancelSearch: { payload: number };
}

type Calls = BookRequests & BookStreams & BookNotices;

export type ToBook = {
  [Name in keyof Calls]: { readonly id: number; readonly name: Name; readonly payload: Calls[Name]['payload'] };
}[keyof Calls];

export type FromBook =
  | { readonly id: number; readonly value: unknown }
  | { readonly id: number; readonly error: { readonly code: string; readonly message: string } }
  | { readonly id: number; readonly event: unknown }
  | { readonly id: number; readonly end: true };

/** The id of notices, and of the first message of a thread: it is up and waits for a book. */
export const noReply = -1;
