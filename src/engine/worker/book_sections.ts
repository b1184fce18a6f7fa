import { debugLog, describeError } from '../../common/debug_log.ts';
import type { BookDocument } from '../book/book_document.ts';
import type { SectionModel } from './section_model.ts';

/** What the jobs need of a book. */
export type BookSections = Pick<BookDocument, 'info' | 'section'>;

export interface SectionStep {
  readonly index: number;
  /** Undefined when the section can't be read: it counts as one without text. */
  readonly model: SectionModel | undefined;
  /** Linear sections up to this one, and in all. */
  readonly done: number;
  readonly total: number;
}

/** The linear sections in reading order, each read when its turn comes. */
export function* linearSections(book: BookSections): Generator<SectionStep> {
  const linear = book.info.spine.filter((item) => item.linear);
  for (const [i, { index }] of linear.entries()) {
    yield { index, model: readSection(book, index), done: i + 1, total: linear.length };
  }
}

export function readSection(book: BookSections, index: number): SectionModel | undefined {
  try {
    return book.section(index);
  } catch (error) {
    debugLog(`Section ${index}: ${describeError(error)}`);
    return undefined;
  }
}
