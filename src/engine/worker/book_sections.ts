import { debugLog, describeError } from '../../common/debug_log.ts';
import type { BookDocument } from '../book/book_document.ts';
import type { BookInfo } from '../book/book_info.ts';
import type { SectionModel } from '../book/section_model.ts';

/** What the jobs need of a book. */
export type BookSections = Pick<BookDocument, 'info' | 'section'>;

/** The linear sections in reading order, with their number and the number of all. */
export function* linearSections({ spine }: BookInfo): Generator<{ index: number; done: number; total: number }> {
  const linear = spine.filter((item) => item.linear);
  for (const [i, { index }] of linear.entries()) yield { index, done: i + 1, total: linear.length };
}

/** Undefined for a section that can't be read: to the jobs it is one without text. */
export function readSection(book: BookSections, index: number): SectionModel | undefined {
  try {
    return book.section(index);
  } catch (error) {
    debugLog(`Section ${index}: ${describeError(error)}`);
    return undefined;
  }
}
