import { ratingFrom } from '../../data/library/book_detail.ts';

export interface ReaderExitInput {
  readonly imported: boolean;
  /** Of the book, at the moment of leaving. */
  readonly fraction: number;
  readonly rating: string | undefined;
  /** The reader was asked about this book before. */
  readonly ratingPrompted: boolean;
}

export type ReaderExitPrompt = 'none' | 'rate';

/** Whoever has read enough of a catalogue book to judge it is asked for a rating, once. */
export function decideReaderExitPrompt({
  imported,
  fraction,
  rating,
  ratingPrompted,
}: ReaderExitInput): ReaderExitPrompt {
  return !imported && fraction >= ratingFrom && !rating && !ratingPrompted ? 'rate' : 'none';
}
