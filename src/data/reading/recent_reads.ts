/*
 * Picks the started books out of a library and turns a day's stored seconds into whole minutes.
 */
import { dayKey } from '../../common/format/format_date.ts';
import type { LibraryBook } from '../library/library_book.ts';
import type { SecondsByDay } from './reading_time.ts';

/** The books that have been started, the last opened first. */
export function recentReads(library: { readonly books: readonly LibraryBook[] }): LibraryBook[] {
  // A book without an opening time counts as 0 and sorts last.
  const opened = ({ lastOpenedAt }: LibraryBook) => lastOpenedAt?.getTime() ?? 0;
  return library.books.filter(({ fraction }) => fraction > 0).sort((a, b) => opened(b) - opened(a));
}

/**
 * 119 seconds give 1; a day without an entry gives 0.
 */
export function todayMinutesFor(daily: SecondsByDay, today: Date): number {
  return Math.floor((daily.get(dayKey(today)) ?? 0) / 60);
}
