/*
 * Builds the rows of the reading list from two sources, the service's progress items and the books
 * in the library. Each source is first turned into the same row shape, then the rows are merged by
 * id, cut down to the books begun or finished, and sorted by time. A time that neither source
 * knows is carried as the epoch until effectiveTime replaces it.
 */
import type { AppScope } from '../../../app/app_scope.ts';
import { asObject, type JsonObject, textForm } from '../../../common/json_values.ts';
import type { LibraryBook } from '../../../data/library/library_book.ts';
import { parseTime } from '../../../data/library/library_models.ts';
import { classifyReadingBooks, readAllProgress } from '../../../data/reading/reading_stats.ts';
import { completed, type ListedBook, listedBook } from './listed_book.ts';

/**
 * Stands for a missing time. As the earliest value here, it loses to a real date in the merge and
 * sorts last.
 */
const never = new Date(0);

export interface ReadingRow extends ListedBook {
  /** When it was finished, else last read. */
  readonly time: Date;
  readonly finished: boolean;
  readonly badge: string;
}

/** Without the service's list, the library's books alone. */
export async function loadReadingRows({
  edition,
  catalogRepository,
  library,
}: AppScope): Promise<readonly ReadingRow[]> {
  const progress =
    edition === 'reader' ? [] : await readAllProgress((page) => catalogRepository.progressList(page)).catch(() => []);
  return readingRows(library.books, progress);
}

/** The books begun or finished, the latest first. Where both know a book, the newer word holds. */
export function readingRows(books: readonly LibraryBook[], progress: readonly JsonObject[]): readonly ReadingRow[] {
  // Both rows of a book look into the same finished set, so they agree whichever wins.
  const { finished, reading } = classifyReadingBooks(books, progress);
  const rows = new Map(progress.map((item) => serviceRow(item, finished)).map((row) => [row.id, row]));
  for (const own of books.map((book) => libraryRow(book, finished))) {
    const known = rows.get(own.id);
    // On equal times the service's row holds. The badge is settled apart from that: the service's
    // unless empty, then the library's.
    const row = known && known.time >= own.time ? completed(known, own) : own;
    rows.set(own.id, { ...row, badge: known?.badge || own.badge });
  }
  return [...rows.values()]
    .filter(({ id }) => finished.has(id) || reading.has(id))
    .sort((a, b) => b.time.getTime() - a.time.getTime());
}

/** A book without a time is filed under the present one. */
export function effectiveTime({ time }: ReadingRow): Date {
  return time > never ? time : new Date();
}

function serviceRow(item: JsonObject, finishedIds: ReadonlySet<string>): ReadingRow {
  const book = asObject(item['book']) ?? {};
  const id = textForm(book['id'] ?? item['book_id']);
  const finished = finishedIds.has(id);
  // A finished book without finished_at falls back to updated_at, then to never.
  return {
    id,
    title: textForm(book['title']),
    titleZh: textForm(book['title_zh']),
    coverUrl: textForm(book['cover_url']),
    time: (finished ? parseTime(item['finished_at']) : undefined) ?? parseTime(item['updated_at']) ?? never,
    finished,
    badge: textForm(asObject(book['rating'])?.['badge'] ?? book['rating_badge']).trim(),
  };
}

function libraryRow(book: LibraryBook, finishedIds: ReadonlySet<string>): ReadingRow {
  const listed = listedBook(book);
  // A book finished in March and opened again in May keeps its March date.
  const time = book.finishedAt ?? book.lastOpenedAt ?? book.addedAt ?? never;
  return { ...listed, time, finished: finishedIds.has(listed.id), badge: book.ratingBadge };
}
