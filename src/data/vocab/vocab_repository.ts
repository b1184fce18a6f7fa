import type { VocabDraft } from './vocab_draft.ts';
import type { VocabEntry } from './vocab_entry.ts';

export interface VocabStats {
  readonly total: number;
  /** How many of them are excerpts. */
  readonly sentences: number;
}

/** How many excerpts a book has. */
export interface VocabSentenceBook {
  readonly bookId: string;
  readonly count: number;
}

/** The reader's words and excerpts: on the device, or at the service. */
export interface VocabRepository {
  /** Throws a `VocabQueuedException` when the service can't be reached but will get the draft later. */
  add(draft: VocabDraft): Promise<VocabEntry>;
  delete(entry: VocabEntry): Promise<void>;
  /** The newest entries. */
  list(limit: number): Promise<readonly VocabEntry[]>;
  stats(): Promise<VocabStats>;
  sentenceBooks(): Promise<readonly VocabSentenceBook[]>;
  excerptsForBook(bookId: string): Promise<readonly VocabEntry[]>;
  /** Sends what waits; gives the number of drafts that arrived. */
  flushPending(): Promise<number>;
  pendingCount(): Promise<number>;
  dispose(): void;
}

/** The draft is kept on the device and will reach the service later: no failure to the reader. */
export class VocabQueuedException extends Error {
  override readonly name = 'VocabQueuedException';

  constructor(readonly draft: VocabDraft) {
    super(`VocabQueuedException(${draft.surface})`);
  }
}
